import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

export const screens = {
  qswzlb: listState(() => import('./qswzlb'), 'qswzlbCtrl'),
  qslz: screen(() => import('./qslz.vue')),
  signLyList: listState(() => import('./signLyList'), 'signLyListCtrl'),
  signLyDetail: screen(() => import('./signLyDetail.vue')),
  userRegister: screen(() => import('./userRegister.vue')),
  holdMaterial: listState(() => import('./holdMaterial'), 'holdMaterialCtrl'),
  subReturn: listState(() => import('./subReturn'), 'subReturnCtrl'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
