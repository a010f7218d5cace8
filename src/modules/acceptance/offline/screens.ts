import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

const offline = { offline: true }
export const screens = {
  ysdangerReport_offline: screen(() => import('./ysdangerReport_offline.vue'), {}, offline),
  myDangerRecord_offline: listState(
    () => import('./myDangerRecord_offline'),
    'myDangerRecord_offlineCtrl',
    {},
    offline,
  ),
  myDangerDetail_offline: screen(() => import('./myDangerDetail_offline.vue'), {}, offline),
  myDangerUpdate_offline: screen(() => import('./myDangerUpdate_offline.vue'), {}, offline),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
