import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

const lists = () => import('./lists')
const detail = () => import('./lineYsDetail.vue')

export const screens = {
  lineYsDangerRe: screen(() => import('./lineYsDangerRe.vue')),
  lineYsMyDetail: screen(detail, { mine: true }),
  lineYsDangerXiugai: screen(() => import('./lineYsDangerXiugai.vue')),
  lineYsDangerRecord: screen(() => import('./lineYsDangerRecord.vue')),
  lineYsDetail: screen(detail),
  lineYsDangerShList: listState(lists, 'lineYsDangerShListCtrl'),
  lineYsShenhe: screen(() => import('./lineYsShenhe.vue')),
  lineYsDangerFJList: listState(lists, 'lineYsDangerFJListCtrl'),
  lineYsFujian: screen(() => import('./lineYsFujian.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
