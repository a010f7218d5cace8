import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

const toDo = () => import('./daiBanForDunShou.vue')

export const screens = {
  dunShouList: listState(() => import('./dayTasks'), 'dunShouListCtrl'),
  daiBanForDunShou: screen(toDo, { state: 'daiBanForDunShou' }),
  daiBanForDunShouUpgrades: screen(toDo, { state: 'daiBanForDunShouUpgrades' }),
  taskDetail: screen(() => import('./taskDetail.vue')),
  dunShouDetail: screen(() => import('./dunShouDetail.vue')),
  dunShouTakePhoto: screen(() => import('./dunShouTakePhoto.vue')),
  dunShouQianDao: screen(() => import('./dunShouQianDao.vue')),
  dunShouForm: listState(() => import('./robots'), 'dunShouFormCtrl'),
  dunShouFormDetail: screen(() => import('./dunShouFormDetail.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
