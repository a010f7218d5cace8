import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'
import { formState } from '../frame/formState'

const lists = () => import('./lists')
const followUp = () => import('./followUp')
const detail = () => import('./earthingDetail.vue')

export const screens = {
  clresistanceList: listState(lists, 'clresistanceListCtrl'),
  addDetectionClresistance: formState(() => import('./measurement'), 'addDetectionClresistanceCtrl'),
  addDetectionClresistanceReadonly: screen(detail, { step: '1' }),
  updateClDetectionClresistance: formState(() => import('./measurement'), 'updateClDetectionClresistanceCtrl'),
  gzresistanceList: listState(lists, 'gzresistanceListCtrl'),
  gzDetectionClresistance: formState(followUp, 'gzDetectionClresistanceCtrl'),
  gzDetectionClresistanceReadonly: screen(detail, { step: '2' }),
  ysresistanceList: listState(lists, 'ysresistanceListCtrl'),
  ysDetectionClresistance: formState(followUp, 'ysDetectionClresistanceCtrl'),
  ysDetectionClresistanceReadonly: screen(detail, { step: '3' }),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
