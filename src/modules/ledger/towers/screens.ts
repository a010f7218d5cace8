import { screen } from '@/core/screens'

export const screens = {
  towerTaiZhangList: screen(() => import('./towerTaiZhangList.vue')),
  towerTaiZhangForm: screen(() => import('./towerTaiZhangForm.vue')),
  dsjTowerPhotoDataList: screen(() => import('./dsjTowerPhotoDataList.vue')),
  towerModify: screen(() => import('./towerModify.vue')),
  towerDetailsModify: screen(() => import('./towerDetailsModify.vue')),
  myTower: screen(() => import('./myTower.vue')),
  chooseTower: screen(() => import('./chooseTower.vue')),
  towerlist: screen(() => import('./towerlist.vue')),
  nearbyTower: screen(() => import('./nearbyTower.vue')),
  nearbyTowerTwo: screen(() => import('./nearbyTower.vue'), { problems: true }),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
