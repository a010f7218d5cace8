import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

const form = () => import('./requisition.vue')
const detail = () => import('./applyDetail.vue')
export const screens = {
  reqApply: listState(() => import('./lists'), 'reqApplyCtrl'),
  getNewPage: listState(() => import('./lists'), 'getNewPageCtrl'),
  addReqApply: screen(form, { kind: 'device' }),
  addHcApply: screen(form, { kind: 'consumable' }),
  applyAgain: screen(form, { kind: 'device' }),
  hcApplyAgain: screen(form, { kind: 'consumable' }),
  applyDetail: screen(detail, { kind: 'device' }),
  hcApplyDetail: screen(detail, { kind: 'consumable' }),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
