import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'
import { statesOf } from '@/kit/screen/pageState'

const formState = statesOf(() => import('./KpiFormPage.vue'))
const lists = () => import('./xunjianList')

export const screens = {
  xunjianKPI: listState(lists, 'xunjianKPICtrl'),
  xunjianList: listState(lists, 'xunjianListCtrl'),
  xunjianDetail: screen(() => import('./xunjianDetail.vue')),
  thermometry: formState(() => import('./thermometry'), 'thermometryCtrl'),
  myDetection: listState(() => import('./myDetection'), 'myDetectionCtrl'),
  toFinishMission: formState(() => import('./toFinishMission'), 'toFinishMissionCtrl'),
  detectionTaskPerform: screen(() => import('./detectionTaskPerform.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
