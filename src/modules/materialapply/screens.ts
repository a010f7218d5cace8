import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'
import { statesOf } from '@/kit/screen/pageState'

const flows = () => import('./workflow/flowList')
const flowForm = () => import('./workflow/flowForm.vue')
const applyState = statesOf(() => import('./requisitions/ApplyPage.vue'))
const requisitions = () => import('./requisitions/lygl')
const applicationState = statesOf(() => import('./applications/ApplicationPage.vue'))
const applications = () => import('./applications/indexes')
const application = () => import('./applications/kinds')
const paper = () => import('./applications/paperDetail.vue')
const repairs = () => import('./records/repairs')
const repair = () => import('./records/wxjl.vue')
const approvalState = statesOf(() => import('./approvals/ApprovalPage.vue'))
const approvals = () => import('./approvals/lists')
const approval = () => import('./approvals/approval')
const pad = () => import('@/kit/signature/SignScreen.vue')

export const screens = {
  // requisitions, repairs and scrappings that go from one approver to the next
  lyglTwoList: listState(flows, 'flowListCtrl', { kind: 'ly' }),
  lysqTwoForm: screen(() => import('./requisitions/lysqTwoForm.vue')),
  lysqTwoDelayForm: applyState(() => import('./requisitions/lysqTwoDelayForm'), 'lysqTwoDelayFormCtrl'),
  wxshlb2: listState(flows, 'flowListCtrl', { kind: 'wx' }),
  wxsh2: screen(flowForm, { kind: 'wx' }),
  bfshlb2: listState(flows, 'flowListCtrl', { kind: 'bf' }),
  bfsh2: screen(flowForm, { kind: 'bf' }),

  // requisitions of the first generation
  lygl: listState(requisitions, 'lyglCtrl'),
  lyWorkGl: listState(requisitions, 'lyglCtrl', { only: 'work' }),
  lyUrgentGl: listState(requisitions, 'lyglCtrl', { only: 'urgent' }),
  lysq: applyState(() => import('./requisitions/lysq'), 'lysqCtrl'),
  lyWorkSq: applyState(() => import('./requisitions/lyWorkSq'), 'lyWorkSqCtrl'),
  lyUrgentSq: applyState(() => import('./requisitions/lyUrgentSq'), 'lyUrgentSqCtrl'),
  lyDetail: screen(() => import('./requisitions/lyDetail.vue')),
  LyshSign: screen(pad),
  lyCkDetail: listState(() => import('./requisitions/lyCkDetail'), 'lyCkDetailCtrl'),

  // repair, inspection and scrapping: applied for, done, and approved
  wxgl: listState(applications, 'wxglCtrl'),
  wxsq: applicationState(application, 'wxsqCtrl'),
  wxglDetail: screen(paper, { title: '维修申请详情' }),
  wxjl: listState(repairs, 'WxjlCtrl'),
  wxjlDetail: screen(repair),
  wxjltj: screen(repair, { registers: true }),
  wxrk: listState(repairs, 'wxrkCtrl'),
  jcgl: listState(applications, 'jcglCtrl'),
  jcsq: applicationState(application, 'jcsqCtrl'),
  jcsqDetail: screen(paper, { title: '检测申请详情', inspection: true }),
  jcsqSign: screen(pad),
  jcck: listState(() => import('./records/jcck'), 'jcckCtrl'),
  bfglIndex: listState(applications, 'bfglIndexCtrl'),
  bfsq: applicationState(() => import('./applications/scrap'), 'bfsqCtrl'),
  bfglDetail: screen(paper, { title: '报废申请详情' }),
  bfglSign: screen(pad),
  wxshlb: listState(approvals, 'wxshlbCtrl'),
  wxsh: approvalState(approval, 'wxshCtrl'),
  jcshlb: listState(approvals, 'jcshlbCtrl'),
  jcsh: approvalState(approval, 'jcshCtrl'),
  bfshlb: listState(approvals, 'bfshlbCtrl'),
  bfsh: approvalState(approval, 'bfshCtrl'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
