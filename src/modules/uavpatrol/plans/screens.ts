import { listState } from '@/kit/list/listState'

const plans = () => import('./planList')

export const screens = {
  flightPlan: listState(plans, 'planListCtrl', { list: 'flightPlan' }),
  fixedWingPatrol: listState(plans, 'planListCtrl', { list: 'fixedWingPatrol' }),
  provinceFlightPlan: listState(plans, 'planListCtrl', { list: 'provinceFlightPlan' }),
  provinceFixFlightPlan: listState(plans, 'planListCtrl', { list: 'provinceFixFlightPlan' }),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
