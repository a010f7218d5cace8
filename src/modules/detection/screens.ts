import { screen } from '@/core/screens'
import { statesOfEach } from '@/domain/detection/standardKinds'
import { listState } from '@/kit/list/listState'
import { statesOf } from '@/kit/screen/pageState'
import { signState } from '@/kit/signature/signState'

const formState = statesOf(() => import('./frame/DetectionPage.vue'))
const earthings = () => import('./earthing/lists')
const measurement = () => import('./earthing/measurement')
const followUp = () => import('./earthing/followUp')
const earthingDetail = () => import('./earthing/earthingDetail.vue')
const spots = () => import('./infrared/spotList')
const spot = () => import('./infrared/spotForm')
const crossings = () => import('./crossing/lists')
const entry = () => import('./crossing/entryForm')
const crossingRecord = () => import('./crossing/recordForm')

export const screens = {
  // the resistance of earthings: measured, put right, and accepted
  clresistanceList: listState(earthings, 'clresistanceListCtrl'),
  addDetectionClresistance: formState(measurement, 'addDetectionClresistanceCtrl'),
  addDetectionClresistanceReadonly: screen(earthingDetail, { step: '1' }),
  updateClDetectionClresistance: formState(measurement, 'updateClDetectionClresistanceCtrl'),
  gzresistanceList: listState(earthings, 'gzresistanceListCtrl'),
  gzDetectionClresistance: formState(followUp, 'gzDetectionClresistanceCtrl'),
  gzDetectionClresistanceReadonly: screen(earthingDetail, { step: '2' }),
  ysresistanceList: listState(earthings, 'ysresistanceListCtrl'),
  ysDetectionClresistance: formState(followUp, 'ysDetectionClresistanceCtrl'),
  ysDetectionClresistanceReadonly: screen(earthingDetail, { step: '3' }),

  infraredList: listState(spots, 'infraredListCtrl'),
  addInfrared: formState(spot, 'addInfraredCtrl'),
  xRayList: listState(spots, 'xRayListCtrl'),
  addXRry: formState(spot, 'addXRryCtrl'),

  ...statesOfEach('olvuDetection', 'List', code =>
    listState(() => import('./standard/standardList'), 'standardListCtrl', { code }),
  ),
  ...statesOfEach('olvuDetection', 'Form', code =>
    formState(() => import('./standard/standardForm'), 'standardFormCtrl', { code }),
  ),

  // the ledger of crossings, and what was measured at each
  jcgljiaokuataizhang: listState(crossings, 'jcgljiaokuataizhangCtrl'),
  addJckyTaiZhang: formState(entry, 'addJckyTaiZhangCtrl'),
  modifyJckyTaiZhang: formState(entry, 'modifyJckyTaiZhangCtrl'),
  jckyTaiZhangDetail: screen(() => import('./crossing/jckyTaiZhangDetail.vue')),
  jcgljiaokuataizhangRecode: listState(crossings, 'jcgljiaokuataizhangRecodeCtrl'),
  jckyrecordList: listState(crossings, 'jckyrecordListCtrl'),
  addJckyTaiZhangRecodeNew: formState(crossingRecord, 'addJckyTaiZhangRecodeCtrl'),
  modifyJckyTaiZhangRecode: formState(crossingRecord, 'modifyJckyTaiZhangRecodeCtrl'),
  accrossList: listState(crossings, 'accrossListCtrl'),
  addAcross: screen(() => import('./crossing/addAcross.vue')),

  // for all of them
  signaDetectCtrl: signState(() => import('@/domain/approvals/stepSignature'), 'stepSignature'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
