import { measureState } from '@/domain/measure/measureState'
import { listState } from '@/kit/list/listState'

const spanEnd = () => import('./facheLine')
const crossSpan = () => import('./fallochiLine')

export const screens = {
  facheLine: listState(spanEnd, 'facheLineListCtrl'),
  addFacheLine: measureState(spanEnd, 'addFacheLineCtrl'),
  editFacheLine: measureState(spanEnd, 'addFacheLineCtrl'),
  solitaryLine: listState(spanEnd, 'solitaryLineListCtrl'),
  addSolitaryLine: measureState(spanEnd, 'addSolitaryLineCtrl'),
  editSolitaryLine: measureState(spanEnd, 'addSolitaryLineCtrl'),
  fallochiLine: listState(crossSpan, 'fallochiLineListCtrl'),
  addFallochiLine: measureState(crossSpan, 'addFallochiLineCtrl'),
  editFallochiLine: measureState(crossSpan, 'addFallochiLineCtrl'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
