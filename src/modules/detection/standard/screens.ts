import { listState } from '@/kit/list/listState'
import { formState } from '../frame/formState'

const lists = () => import('./standardList')
const forms = () => import('./standardForm')

export const screens = {
  olvuDetectionCjgcList: listState(lists, 'olvuDetectionCjgcListCtrl'),
  olvuDetectionCjgcForm: formState(forms, 'olvuDetectionCjgcFormCtrl'),
  olvuDetectionDtjcList: listState(lists, 'olvuDetectionDtjcListCtrl'),
  olvuDetectionDtjcForm: formState(forms, 'olvuDetectionDtjcFormCtrl'),
  olvuDetectionKwjcList: listState(lists, 'olvuDetectionKwjcListCtrl'),
  olvuDetectionKwjcForm: formState(forms, 'olvuDetectionKwjcFormCtrl'),
  olvuDetectionLzjcList: listState(lists, 'olvuDetectionLzjcListCtrl'),
  olvuDetectionLzjcForm: formState(forms, 'olvuDetectionLzjcFormCtrl'),
  olvuDetectionYmjcList: listState(lists, 'olvuDetectionYmjcListCtrl'),
  olvuDetectionYmjcForm: formState(forms, 'olvuDetectionYmjcFormCtrl'),
  olvuDetectionZsxjcList: listState(lists, 'olvuDetectionZsxjcListCtrl'),
  olvuDetectionZsxjcForm: formState(forms, 'olvuDetectionZsxjcFormCtrl'),
  olvuDetectionZxjcList: listState(lists, 'olvuDetectionZxjcListCtrl'),
  olvuDetectionZxjcForm: formState(forms, 'olvuDetectionZxjcFormCtrl'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
