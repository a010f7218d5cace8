import { screen } from '@/core/screens'

/** Where towers stand: put right by measuring, by hand, and entered anew. */
export const screens = {
  ganTaWeiHuIndex: screen(() => import('./ganTaWeiHuIndex.vue')),
  ganTaJiaoYan: screen(() => import('./ganTaJiaoYan.vue')),
  ganTaJiaoYan_new: screen(() => import('./ganTaJiaoYan_new.vue')),
  xiugaizuobiao: screen(() => import('./xiugaizuobiao.vue')),
  ganTaXinZen: screen(() => import('./ganTaXinZen.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
