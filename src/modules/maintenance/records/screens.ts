import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'
import { statesOf } from '@/kit/screen/pageState'

const page = () => import('./controlRecord.vue')
const signState = statesOf(() => import('@/kit/signature/SignScreen.vue'), 'params')
export const screens = {
  workSign: signState(() => import('./workSign'), 'workSignCtrl'),
  workLightningList: listState(() => import('./workLightningList'), 'workLightningListCtrl'),
  workLightningDetail: screen(page, { kind: 'lightning', use: 'fill' }),
  selectworkLightningDetail: screen(page, { kind: 'lightning', use: 'read' }),
  workDeviceDemolitionAdd: screen(page, { kind: 'removal', use: 'fill' }),
  workDeviceDemolitionOneXiangqing: screen(page, { kind: 'removal', use: 'sign' }),
  workDeviceInstallAdd: screen(page, { kind: 'installation', use: 'fill' }),
  workDeviceInstallOneXiangqing: screen(page, { kind: 'installation', use: 'sign' }),
  lineXRayScanningAdd: screen(page, { kind: 'xRay', use: 'fill' }),
  lineXRayScanningOneXiangqing: screen(page, { kind: 'xRay', use: 'sign' }),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
