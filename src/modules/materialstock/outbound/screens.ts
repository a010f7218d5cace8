import { listState } from '@/kit/list/listState'
import { statesOf } from '@/kit/screen/pageState'

const outboundState = statesOf(() => import('./OutboundPage.vue'))
const applications = () => import('./applications')
const byLine = () => import('./byLine')
const quick = () => import('./quick')

export const screens = {
  ckgllb: listState(applications, 'ckgllbCtrl'),
  cksqdmx: listState(applications, 'cksqdmxCtrl'),
  materialCk: outboundState(byLine, 'materialCkCtrl'),
  cargoCk: outboundState(byLine, 'cargoCkCtrl'),
  subCk: outboundState(byLine, 'subCkCtrl'),
  quickCkList: listState(quick, 'quickCkListCtrl'),
  quickCk: outboundState(quick, 'quickCkCtrl'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
