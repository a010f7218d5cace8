import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

const recognition = () => import('./recognition')

export const screens = {
  cargoSpace: screen(() => import('./cargoSpace.vue')),
  cargoBatch: screen(() => import('./cargoBatch.vue')),
  scanList: listState(() => import('./scanList'), 'scanListCtrl'),
  scanBind: screen(() => import('./scanBind.vue')),
  scanBatch: screen(() => import('./scanBatch.vue')),
  scanInfo: listState(recognition, 'scanInfoCtrl'),
  materialInfo: screen(() => import('./materialInfo.vue')),
  cargoInfo: screen(() => import('./cargoInfo.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
