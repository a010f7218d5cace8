import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'
import { reportState } from '@/kit/report/reportState'
import { statesOf } from '@/kit/screen/pageState'
import { signState } from '@/kit/signature/signState'

const dayTasks = () => import('./duty/dayTasks')
const pictures = () => import('./monitoring/pictures/pictureList.vue')
const warning = () => import('./monitoring/warnings/warningDetail.vue')
const warningList = statesOf(() => import('./monitoring/warnings/WarningList.vue'))
const warnings = () => import('./monitoring/warnings/lists')

export const screens = {
  dunShouList: listState(dayTasks, 'dunShouListCtrl'),
  daiBanForDunShou: listState(dayTasks, 'daiBanForDunShouCtrl', { state: 'daiBanForDunShou' }),
  daiBanForDunShouUpgrades: listState(dayTasks, 'daiBanForDunShouCtrl', { state: 'daiBanForDunShouUpgrades' }),
  taskDetail: screen(() => import('./duty/taskDetail.vue')),
  dunShouDetail: screen(() => import('./duty/dunShouDetail.vue')),
  dunShouTakePhoto: screen(() => import('./duty/dunShouTakePhoto.vue')),
  dunShouQianDao: screen(() => import('./duty/dunShouQianDao.vue')),
  dunShouForm: listState(() => import('./duty/robots'), 'dunShouFormCtrl'),
  dunShouFormDetail: screen(() => import('./duty/dunShouFormDetail.vue')),

  dunShouTask: listState(() => import('./dispatch/lists'), 'dunShouTaskCtrl'),
  dunShouDianList: listState(() => import('./dispatch/lists'), 'dunShouDianListCtrl'),
  renwupaifa: screen(() => import('./dispatch/renwupaifa.vue')),
  dunShouTaskAdd: screen(() => import('./dispatch/dunShouTaskAdd.vue')),
  robotPostion: listState(() => import('./dispatch/robotPostion'), 'robotPostionCtrl'),

  yjDsTaskList: listState(() => import('./workflow/yjDsTaskList'), 'yjDsTaskListCtrl'),
  yjDsTaskDetail: screen(() => import('./workflow/yjDsTaskDetail.vue')),
  signa: signState(() => import('@/domain/approvals/stepSignature'), 'stepSignature'),
  signaByMes: signState(() => import('./workflow/signaByMes'), 'signaByMesCtrl'),
  yjDundianList: listState(() => import('./workflow/yjDundianList'), 'yjDundianListCtrl'),
  yjDundianOpList: listState(() => import('./workflow/patrolRecords'), 'yjDundianOpListCtrl'),
  yjDundianOpImg: screen(() => import('./workflow/yjDundianOpImg.vue')),

  transPictureInfo: screen(pictures, { edition: 'latest' }),
  transHistoryPictureInfo: screen(pictures, { edition: 'history' }),
  weipaiTransPictureInfo: screen(pictures, { edition: 'patrol' }),
  transPictureDetail: screen(() => import('./monitoring/pictures/transPictureDetail.vue')),
  messagePush: screen(() => import('./monitoring/pictures/messagePush.vue')),
  transPictureInfoIndex: screen(() => import('./monitoring/patrol/transPictureInfoIndex.vue')),

  sfPictureInfo: warningList(warnings, 'sfPictureInfoCtrl'),
  sfPictureInfo1: warningList(warnings, 'sfPictureInfo1Ctrl'),
  warnPictureDetail: screen(warning, { kind: 'warning' }),
  warnPictureQrDetail: screen(warning, { kind: 'centre' }),
  warnDangerDetail: screen(warning, { kind: 'hazard' }),
  weipaiDeviceCount: reportState(() => import('./monitoring/warnings/weipaiDeviceCount'), 'weipaiDeviceCountCtrl'),

  alarmPatrolList: listState(() => import('./monitoring/alarms/alarmPatrolList'), 'alarmPatrolListCtrl'),
  alarmPatrol: screen(() => import('./monitoring/alarms/alarmPatrol.vue')),
  alarmPatrolDetail: screen(() => import('./monitoring/alarms/alarmPatrolDetail.vue')),
  shenheAlarmOrder: screen(() => import('./monitoring/alarms/shenheAlarmOrder.vue')),

  jiancelist: listState(() => import('./monitoring/online/jiancelist'), 'jiancelistCtrl'),
  onlineMonitoring: screen(() => import('./monitoring/online/onlineMonitoring.vue')),
  videoInfo: screen(() => import('./monitoring/video/videoInfo.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
