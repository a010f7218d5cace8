import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

export const screens = {
  towerTaiZhangList: listState(() => import('./towerTaiZhangList'), 'towerTaiZhangListCtrl'),
  towerTaiZhangForm: screen(() => import('./towerTaiZhangForm.vue')),
  dsjTowerPhotoDataList: listState(() => import('./dsjTowerPhotoDataList'), 'dsjTowerPhotoDataListCtrl'),
  towerModify: listState(() => import('./towerModify'), 'towerModifyCtrl'),
  towerDetailsModify: screen(() => import('./towerDetailsModify.vue')),
  myTower: listState(() => import('./myTower'), 'myTowerCtrl'),
  chooseTower: listState(() => import('./chooseTower'), 'chooseTowerCtrl'),
  towerlist: screen(() => import('./towerlist.vue')),
  nearbyTower: screen(() => import('./nearbyTower.vue')),
  nearbyTowerTwo: screen(() => import('./nearbyTower.vue'), { problems: true }),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
