import type { StandardCode } from '@/domain/detection/kinds'
import { listState } from '@/kit/list/listState'
import { formState } from '../frame/formState'

const list = <Code extends StandardCode>(code: Code) =>
  listState(() => import('./standardList'), 'standardListCtrl', { code })
const form = <Code extends StandardCode>(code: Code) =>
  formState(() => import('./standardForm'), 'standardFormCtrl', { code })

export const screens = {
  olvuDetectionCjgcList: list('CJGC'),
  olvuDetectionCjgcForm: form('CJGC'),
  olvuDetectionDtjcList: list('DTJC'),
  olvuDetectionDtjcForm: form('DTJC'),
  olvuDetectionKwjcList: list('JCJLMJKWJC'),
  olvuDetectionKwjcForm: form('JCJLMJKWJC'),
  olvuDetectionLzjcList: list('LZJC'),
  olvuDetectionLzjcForm: form('LZJC'),
  olvuDetectionYmjcList: list('YHMDJC'),
  olvuDetectionYmjcForm: form('YHMDJC'),
  olvuDetectionZsxjcList: list('ZSXJC'),
  olvuDetectionZsxjcForm: form('ZSXJC'),
  olvuDetectionZxjcList: list('ZXJC'),
  olvuDetectionZxjcForm: form('ZXJC'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
