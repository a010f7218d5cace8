import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

const repairs = () => import('./repairs')
export const screens = {
  wxjl: listState(repairs, 'WxjlCtrl'),
  wxjlDetail: screen(() => import('./wxjl.vue')),
  wxjltj: screen(() => import('./wxjl.vue'), { registers: true }),
  wxrk: listState(repairs, 'WxrkCtrl'),
  jcck: listState(() => import('./jcck'), 'JcckCtrl'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
