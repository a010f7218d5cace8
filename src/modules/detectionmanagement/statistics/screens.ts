import { screen } from '@/core/screens'
import { withChart } from '@/kit/chart/library'
import type { KindCode } from '@/domain/detection/kinds'
import { listState } from '@/kit/list/listState'

const results = <Code extends KindCode>(code: Code) =>
  listState(() => import('./resultList'), 'resultListCtrl', { code })

export const screens = {
  detectRwTj: screen(withChart(() => import('./detectRwTj.vue'))),
  yjzDetectRwTj: screen(withChart(() => import('./detectRwTj.vue'))),
  detectRwXlTj: screen(() => import('./detectRwXlTj.vue')),
  detectRwTjList: listState(() => import('./detectRwTjList'), 'detectRwTjListCtrl'),

  detectTj: screen(withChart(() => import('./detectTj.vue'))),
  detectCjgcList: results('CJGC'),
  detectDtjcList: results('DTJC'),
  detectZxjcList: results('ZXJC'),
  detectKwjcList: results('JCJLMJKWJC'),
  detectLzjcList: results('LZJC'),
  detectXgjcList: results('XGJC'),
  detectHwjcList: results('HWJC'),
  detectJddzclList: results('GPJDDZCL'),
  detectJkjcList: results('JKJC'),
  detectYmjcList: results('YHMDJC'),
  detectZsxjcList: results('ZSXJC'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
