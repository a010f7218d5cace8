import { screen } from '@/core/screens'
import { withChart } from '@/kit/chart/library'
import type { KindCode } from '@/domain/detection/kinds'
import { statesOfEach } from '@/domain/detection/standardKinds'
import { listState } from '@/kit/list/listState'

const results = (code: KindCode) => listState(() => import('./resultList'), 'resultListCtrl', { code })

export const screens = {
  detectRwTj: screen(withChart(() => import('./detectRwTj.vue'))),
  yjzDetectRwTj: screen(withChart(() => import('./detectRwTj.vue'))),
  detectRwXlTj: screen(() => import('./detectRwXlTj.vue')),
  detectRwTjList: listState(() => import('./detectRwTjList'), 'detectRwTjListCtrl'),

  detectTj: screen(withChart(() => import('./detectTj.vue'))),
  detectXgjcList: results('XGJC'),
  detectHwjcList: results('HWJC'),
  detectJddzclList: results('GPJDDZCL'),
  detectJkjcList: results('JKJC'),
  ...statesOfEach('detect', 'List', results),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
