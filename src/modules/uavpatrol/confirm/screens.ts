import { screen } from '@/core/screens'

const form = () => import('./planDayConfirm.vue')

export const screens = {
  planDayConfirm: screen(form, { list: 'flightPlan' }),
  fixedWingConfirm: screen(form, { list: 'fixedWingPatrol' }),
  provincePlanDayConfirm: screen(form, { list: 'provinceFlightPlan' }),
  provinceFixPlanDayConfirm: screen(form, { list: 'provinceFixFlightPlan' }),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
