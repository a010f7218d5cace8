import { screen } from '@/core/screens'
import { reportState } from '@/kit/report/reportState'
import { statesOf } from '@/kit/screen/pageState'

const warningState = statesOf(() => import('./WarningList.vue'))
const lists = () => import('./lists')
const detail = () => import('./warningDetail.vue')

export const screens = {
  sfPictureInfo: warningState(lists, 'sfPictureInfoCtrl'),
  sfPictureInfo1: warningState(lists, 'sfPictureInfo1Ctrl'),
  warnPictureDetail: screen(detail, { kind: 'warning' }),
  warnPictureQrDetail: screen(detail, { kind: 'centre' }),
  warnDangerDetail: screen(detail, { kind: 'hazard' }),
  weipaiDeviceCount: reportState(() => import('./weipaiDeviceCount'), 'weipaiDeviceCountCtrl'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
