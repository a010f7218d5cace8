/*
 * Ties the screen names that `SpotKind` holds in `list` and `form` to controllers, named by their
 * export in modules that are imported on demand.
 */
import { listState } from '@/kit/list/listState'
import { formState } from '../frame/formState'

const lists = () => import('./spotList')
const forms = () => import('./spotForm')

export const screens = {
  infraredList: listState(lists, 'infraredListCtrl'),
  addInfrared: formState(forms, 'addInfraredCtrl'),
  xRayList: listState(lists, 'xRayListCtrl'),
  addXRry: formState(forms, 'addXRryCtrl'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
