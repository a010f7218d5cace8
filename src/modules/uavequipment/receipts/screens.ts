import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

const order = () => import('./order.vue')
export const screens = {
  signCircle: listState(() => import('./signCircle'), 'signCircleCtrl'),
  qsCkDetail: screen(order, { view: 'device' }),
  qsHcCkDetail: screen(order, { view: 'consumable' }),
  ckOrderDet: screen(order, { view: 'passingOn' }),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
