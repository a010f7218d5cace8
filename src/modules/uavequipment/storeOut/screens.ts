import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

const devices = () => import('./devices.vue')
export const screens = {
  deviceOut: listState(() => import('./lists'), 'deviceOutCtrl'),
  deviceOutPage: listState(() => import('./lists'), 'deviceOutPageCtrl'),
  ckDetail: screen(() => import('./ckDetail.vue')),
  shebchuku: screen(devices),
  yjChuku: screen(devices, { applyId: '' }),
  hcChuku: screen(() => import('./hcChuku.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
