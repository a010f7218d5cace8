import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'
import { reportState } from '@/kit/report/reportState'
import { statesOf } from '@/kit/screen/pageState'

const pictures = () => import('./pictures/pictureList.vue')
const warning = () => import('./warnings/warningDetail.vue')
const warningList = statesOf(() => import('./warnings/WarningList.vue'))
const warnings = () => import('./warnings/lists')

export const screens = {
  transPictureInfo: screen(pictures, { edition: 'latest' }),
  transHistoryPictureInfo: screen(pictures, { edition: 'history' }),
  weipaiTransPictureInfo: screen(pictures, { edition: 'patrol' }),
  transPictureDetail: screen(() => import('./pictures/transPictureDetail.vue')),
  messagePush: screen(() => import('./pictures/messagePush.vue')),
  transPictureInfoIndex: screen(() => import('./patrol/transPictureInfoIndex.vue')),

  sfPictureInfo: warningList(warnings, 'sfPictureInfoCtrl'),
  sfPictureInfo1: warningList(warnings, 'sfPictureInfo1Ctrl'),
  warnPictureDetail: screen(warning, { kind: 'warning' }),
  warnPictureQrDetail: screen(warning, { kind: 'centre' }),
  warnDangerDetail: screen(warning, { kind: 'hazard' }),
  weipaiDeviceCount: reportState(() => import('./warnings/weipaiDeviceCount'), 'weipaiDeviceCountCtrl'),

  alarmPatrolList: listState(() => import('./alarms/alarmPatrolList'), 'alarmPatrolListCtrl'),
  alarmPatrol: screen(() => import('./alarms/alarmPatrol.vue')),
  alarmPatrolDetail: screen(() => import('./alarms/alarmPatrolDetail.vue')),
  shenheAlarmOrder: screen(() => import('./alarms/shenheAlarmOrder.vue')),

  jiancelist: listState(() => import('./online/jiancelist'), 'jiancelistCtrl'),
  onlineMonitoring: screen(() => import('./online/onlineMonitoring.vue')),
  videoInfo: screen(() => import('./video/videoInfo.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
