import { screen } from '@/core/screens'
import type { KindCode } from '@/domain/detection/kinds'
import { statesOfEach } from '@/domain/detection/standardKinds'
import { withChart } from '@/kit/chart/library'
import { listState } from '@/kit/list/listState'
import { statesOf } from '@/kit/screen/pageState'

const dispatchState = statesOf(() => import('./dispatch/DispatchPage.vue'))
const inspectionState = statesOf(() => import('./kpi/KpiFormPage.vue'))
const inspections = () => import('./kpi/xunjianList')
const planState = statesOf(() => import('./supervision/PlanListPage.vue'))
const plans = () => import('./supervision/jsjdDayPlanList')
const progress = withChart(() => import('./statistics/detectRwTj.vue'))
const results = (code: KindCode) => listState(() => import('./statistics/resultList'), 'resultListCtrl', { code })

export const screens = {
  detectionTask: listState(() => import('./tasks/detectionTask'), 'detectionTaskCtrl'),
  olvuDetectionRroblemList: listState(() => import('./problems/problemList'), 'olvuDetectionRroblemListCtrl'),

  // inspections: dispatched, and each with the readings that its project asks for
  dispatchDetectionTask: dispatchState(() => import('./dispatch/dispatchDetectionTask'), 'dispatchDetectionTaskCtrl'),
  xdDetectionTask: dispatchState(() => import('./dispatch/xdDetectionTask'), 'xdDetectionTaskCtrl'),
  xunjianKPI: listState(inspections, 'xunjianKPICtrl'),
  xunjianList: listState(inspections, 'xunjianListCtrl'),
  xunjianDetail: screen(() => import('./kpi/xunjianDetail.vue')),
  thermometry: inspectionState(() => import('./kpi/thermometry'), 'thermometryCtrl'),
  myDetection: listState(() => import('./kpi/myDetection'), 'myDetectionCtrl'),
  toFinishMission: inspectionState(() => import('./kpi/toFinishMission'), 'toFinishMissionCtrl'),
  detectionTaskPerform: screen(() => import('./kpi/detectionTaskPerform.vue')),

  // the yearly check of what lines cross
  acrossCheck: listState(() => import('./crossings/acrossCheck'), 'acrossCheckCtrl'),
  addAcrossCheck: screen(() => import('./crossings/addAcrossCheck.vue')),
  acrossCheckReport: screen(() => import('./crossings/acrossCheckReport.vue')),
  acrossCheckRecord: listState(() => import('./crossings/acrossCheckRecord'), 'acrossCheckRecordCtrl'),
  acrossRecordDetails: screen(() => import('./crossings/acrossRecordDetails.vue')),

  // technical supervision by day plans
  jsjdDayPlanList: planState(plans, 'jsjdDayPlanListCtrl'),
  jsjdDayPlanListOffline: planState(plans, 'jsjdDayPlanListOfflineCtrl', {}, { offline: true }),
  jsjdDayTowerPatrol: planState(() => import('./supervision/jsjdDayTowerPatrol'), 'jsjdDayTowerPatrolCtrl'),
  jsjdDayPatrolJianCe: screen(() => import('./supervision/jsjdDayPatrolJianCe.vue'), {}, { alone: true }),
  jsjdDayPatrolDetails: screen(() => import('./supervision/jsjdDayPatrolDetails.vue')),

  // how far the tasks are, and what was found
  detectRwTj: screen(progress),
  yjzDetectRwTj: screen(progress),
  detectRwXlTj: screen(() => import('./statistics/detectRwXlTj.vue')),
  detectRwTjList: listState(() => import('./statistics/detectRwTjList'), 'detectRwTjListCtrl'),
  detectTj: screen(withChart(() => import('./statistics/detectTj.vue'))),
  detectXgjcList: results('XGJC'),
  detectHwjcList: results('HWJC'),
  detectJddzclList: results('GPJDDZCL'),
  detectJkjcList: results('JKJC'),
  ...statesOfEach('detect', 'List', results),

  jcWarningDetail: listState(() => import('./warnings/jcWarningDetail'), 'jcWarningDetailCtrl'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
