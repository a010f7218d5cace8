/*
 * Maps the names of the offline patrol screens to components that load on first use, all with the
 * same offline option. `lishiDetail_offline` and `xunshiList_offline` share one component.
 */
import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

const offline = { offline: true }

export const screens = {
  qianDaoTaskList_offline: screen(() => import('./qianDaoTaskList_offline.vue'), {}, offline),
  riChangXunShi_offline: screen(() => import('./riChangXunShi_offline.vue'), {}, offline),
  qianDao_offline: screen(() => import('./qianDao_offline.vue'), {}, offline),
  qianDao_tdkh_offline: screen(() => import('./qianDao_tdkh_offline.vue'), {}, offline),
  lishijilu_offline: listState(() => import('./xunshiList_offline'), 'lishijilu_offlineCtrl', {}, offline),
  lishiDetail_offline: screen(() => import('./xunshiList_offline.vue'), {}, offline),
  xunshiList_offline: screen(() => import('./xunshiList_offline.vue'), {}, offline),
}
type Table = typeof screens
/**
 * Merged into the core's `States`, so its types know these names without the core importing this
 * module.
 */
declare module '@/core/screens' {
  interface States extends Table {}
}
