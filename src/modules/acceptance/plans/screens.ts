/*
 * Names the states of acceptance plans and adds them to the app's typed table of states. One list
 * and one form serve them all, told apart by their params.
 */
import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

const list = () => import('./acceptancePlan')
const form = () => import('./addAcceptancePlan.vue')
export const screens = {
  acceptancePlan: listState(list, 'acceptancePlanListCtrl', { planType: '1' }),
  acceptancePlanRe: listState(list, 'acceptancePlanListCtrl', { planType: '2' }),
  addAcceptancePlan: screen(form, { planType: '1', type: '0' }),
  addAcceptancePlanRe: screen(form, { planType: '2', type: '0' }),
  editAcceptancePlan: screen(form, { planType: '1' }),
  editAcceptancePlanRe: screen(form, { planType: '2' }),
}
/**
 * An interface can extend a named type but not a `typeof` expression, hence this alias.
 */
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
