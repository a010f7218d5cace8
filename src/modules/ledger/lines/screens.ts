import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

const crossings = () => import('./crossings')
const tzLists = () => import('./tzLists')

export const screens = {
  taiZhangList: listState(() => import('./taiZhangList'), 'taiZhangListCtrl'),
  taiZhangForm: screen(() => import('./taiZhangForm.vue')),
  chooseLine: listState(() => import('./chooseLine'), 'chooseLineCtrl'),
  lineIndexToTowerModify: listState(() => import('./lineIndexToTowerModify'), 'lineIndexToTowerModifyCtrl'),
  dsjJcglJiaokuaTaizhang: listState(crossings, 'dsjJcglJiaokuaTaizhangCtrl'),
  dsjJcglJiaokuaTaizhangRecode: listState(crossings, 'dsjJcglJiaokuaTaizhangRecodeCtrl'),
  dsjAccrossList: listState(crossings, 'dsjAccrossListCtrl'),
  deptList: listState(tzLists, 'deptListCtrl'),
  lineList: listState(tzLists, 'lineListCtrl'),
  towerTzList: listState(tzLists, 'towerTzListCtrl'),
  userTzList: listState(tzLists, 'userTzListCtrl'),
  scribblingsTzList: listState(tzLists, 'scribblingsTzListCtrl'),
  xsTzList: listState(tzLists, 'xsTzListCtrl'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
