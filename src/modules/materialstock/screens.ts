import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'
import { statesOf } from '@/kit/screen/pageState'
import { signState } from '@/kit/signature/signState'

const outboundState = statesOf(() => import('./outbound/OutboundPage.vue'))
const applications = () => import('./outbound/applications')
const byLine = () => import('./outbound/byLine')
const quick = () => import('./outbound/quick')
const inspection = () => import('./arrivals/materialVisualInspectionInfo')

export const screens = {
  // out of the store
  ckgllb: listState(applications, 'ckgllbCtrl'),
  cksqdmx: listState(applications, 'cksqdmxCtrl'),
  materialCk: outboundState(byLine, 'materialCkCtrl'),
  cargoCk: outboundState(byLine, 'cargoCkCtrl'),
  subCk: outboundState(byLine, 'subCkCtrl'),
  quickCkList: listState(quick, 'quickCkListCtrl'),
  quickCk: outboundState(quick, 'quickCkCtrl'),

  // into the store
  rkgllb: listState(() => import('./inbound/rkgllb'), 'rkgllbCtrl'),
  rksqdmx: listState(() => import('./inbound/rksqdmx'), 'rksqdmxCtrl'),
  subRk: screen(() => import('./inbound/subRk.vue')),
  wuziruku: screen(() => import('./inbound/wuziruku.vue')),
  chooseHuowei: screen(() => import('./inbound/chooseHuowei.vue')),
  rkSq: screen(() => import('./inbound/rkSq.vue')),
  bfrk: listState(() => import('./inbound/bfrk'), 'bfrkCtrl'),
  sskc: screen(() => import('./arrivals/sskc.vue')),

  // materials and storage locations get their codes
  scanList: listState(() => import('./labels/scanList'), 'scanListCtrl'),
  scanBind: screen(() => import('./labels/scanBind.vue')),
  scanBatch: screen(() => import('./labels/scanBatch.vue')),
  cargoSpace: screen(() => import('./labels/cargoSpace.vue')),
  cargoBatch: screen(() => import('./labels/cargoBatch.vue')),
  scanInfo: listState(() => import('./labels/recognition'), 'scanInfoCtrl'),
  materialInfo: screen(() => import('./labels/materialInfo.vue')),
  cargoInfo: screen(() => import('./labels/cargoInfo.vue')),

  // deliveries, tools and damages are looked at, and signed for
  dhys: listState(() => import('./arrivals/dhys'), 'dhysCtrl'),
  dhysAdd: screen(() => import('./arrivals/dhysAdd.vue')),
  dhysInfo: screen(() => import('./arrivals/dhysInfo.vue')),
  dhysSign: signState(() => import('./arrivals/dhysSign'), 'dhysSignCtrl'),
  scanVisualInspectionInfo: listState(inspection, 'scanVisualInspectionInfoCtrl'),
  materialVisualInspectionInfo: screen(() => import('./arrivals/materialVisualInspectionInfo.vue')),
  damageHandleList: listState(() => import('./arrivals/damageHandleList'), 'damageHandleListCtrl'),
  damageHandleForm: screen(() => import('./arrivals/damageHandleForm.vue')),
  materialSign: signState(() => import('./arrivals/materialSign'), 'materialSignCtrl'),

  // what users hold: received, passed on, used, and given back
  signLyList: listState(() => import('./holdings/signLyList'), 'signLyListCtrl'),
  signLyDetail: screen(() => import('./holdings/signLyDetail.vue')),
  qswzlb: listState(() => import('./holdings/qswzlb'), 'qswzlbCtrl'),
  qslz: screen(() => import('./holdings/qslz.vue')),
  userRegister: screen(() => import('./holdings/userRegister.vue')),
  holdMaterial: listState(() => import('./holdings/holdMaterial'), 'holdMaterialCtrl'),
  subReturn: listState(() => import('./holdings/subReturn'), 'subReturnCtrl'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
