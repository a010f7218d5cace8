import { screen } from '@/core/screens'
import { patrolListState } from '@/domain/menus/patrolListState'

export const screens = {
  qianDao: screen(() => import('./qianDao.vue')),
  qianDaoTaskList: patrolListState('qianDaoTaskList', () => import('./qianDaoTaskList.vue')),
  riChangXunShi: patrolListState('riChangXunShi', () => import('./riChangXunShi.vue')),
  qiandao_yiganliuta: screen(() => import('./qiandao_yiganliuta.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
