/*
 * Ties the names that goto takes to the code of their screens, which is reached through dynamic
 * imports. Controllers that share a module share its import function, and the two overdue screens
 * differ only in xunshiDalei.
 */
import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

const overdue = () => import('./wodeyuqi.vue')
const query = () => import('./queryTowerOp')
const owners = () => import('./yujingtongji')

export const screens = {
  monthTask: screen(() => import('./monthTask.vue')),
  wodeyuqi: screen(overdue, { xunshiDalei: 1 }),
  wodeyuqi_teshu: screen(overdue, { xunshiDalei: 2 }),
  richangyujing: screen(() => import('./richangyujing.vue')),
  yujingtongji: listState(owners, 'yujingtongjiCtrl'),
  yujingtongjiOwner: listState(owners, 'yujingtongjiOwnerCtrl'),
  yujingtongjiTower: listState(owners, 'yujingtongjiTowerCtrl'),
  queryTowerOp: listState(query, 'queryTowerOpCtrl'),
  queryTowerOpLines: listState(query, 'queryTowerOpLinesCtrl'),
  queryTowerOpTowers: listState(query, 'queryTowerOpTowersCtrl'),
  olvuJobOpCompleted: screen(() => import('./olvuJobOpCompleted.vue')),
}
/**
 * The alias is needed because an interface cannot extend a typeof expression directly.
 */
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
