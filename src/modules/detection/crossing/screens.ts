import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'
import { formState } from '../frame/formState'

const lists = () => import('./lists')
const entryForm = () => import('./entryForm')
const recordForm = () => import('./recordForm')

export const screens = {
  jcgljiaokuataizhang: listState(lists, 'jcgljiaokuataizhangCtrl'),
  addJckyTaiZhang: formState(entryForm, 'addJckyTaiZhangCtrl'),
  modifyJckyTaiZhang: formState(entryForm, 'modifyJckyTaiZhangCtrl'),
  jckyTaiZhangDetail: screen(() => import('./jckyTaiZhangDetail.vue')),
  jcgljiaokuataizhangRecode: listState(lists, 'jcgljiaokuataizhangRecodeCtrl'),
  jckyrecordList: listState(lists, 'jckyrecordListCtrl'),
  addJckyTaiZhangRecodeNew: formState(recordForm, 'addJckyTaiZhangRecodeCtrl'),
  modifyJckyTaiZhangRecode: formState(recordForm, 'modifyJckyTaiZhangRecodeCtrl'),
  accrossList: listState(lists, 'accrossListCtrl'),
  addAcross: screen(() => import('./addAcross.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
