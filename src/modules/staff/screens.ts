import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

const folders = () => import('./documents/folders.vue')
const classes = () => import('./documents/classes')
const report = () => import('./health/dayReport.vue')

export const screens = {
  attendance: screen(() => import('./attendance/attendance.vue')),

  dataCenterIndex: screen(folders, { area: 'management' }),
  dataCenter: listState(classes, 'classesCtrl', { area: 'management' }),
  dcDownLoadIndex: screen(folders, { area: 'downloads' }),
  fileDownload: listState(classes, 'classesCtrl', { area: 'downloads' }),
  dcShoucangIndex: screen(folders, { area: 'favourites' }),
  dcShoucang: listState(classes, 'classesCtrl', { area: 'favourites' }),
  dataDetail: screen(() => import('./documents/dataDetail.vue')),
  dataRole: screen(() => import('./documents/dataRole.vue')),

  exam: screen(() => import('./exam/exam.vue')),
  examdetail: screen(() => import('./exam/examdetail.vue')),
  exampaper: screen(() => import('./exam/exampaper.vue')),
  submit: screen(() => import('./exam/submit.vue')),
  exercise: screen(() => import('./exam/exercise.vue')),
  zhuanxiang: screen(() => import('./exam/zhuanxiang.vue')),
  myshoucang: screen(() => import('./exam/myshoucang.vue')),
  examexercise: screen(() => import('./exam/examexercise.vue')),
  score: listState(() => import('./exam/examLists'), 'scoreCtrl'),
  paperdetail: screen(() => import('./exam/paperdetail.vue')),
  task: screen(() => import('./exam/task.vue')),

  dayReport: screen(report),
  sysDayReportDetails: screen(report),
  sysUserHealthDayList: listState(() => import('./health/sysUserHealthDayList'), 'sysUserHealthDayListCtrl'),
  enterApply: screen(() => import('./health/enterApply.vue')),
  sysUserBaseHealth: screen(() => import('./health/sysUserBaseHealth.vue')),
  examine: screen(() => import('./health/examine.vue')),

  rsApplyList: listState(() => import('./leave/rsApplyList'), 'rsApplyListCtrl'),
  rsApplyForm: screen(() => import('./leave/rsApplyForm.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
