import { screen, type ScreenTable } from '@/core/screens'

export const screens: ScreenTable = {
  qianDao: screen(() => import('./qianDao.vue')),
  qianDaoTaskList: screen(() => import('./qianDaoTaskList.vue'), { item: 'teshu' }),
  riChangXunShi: screen(() => import('./riChangXunShi.vue')),
  qiandao_yiganliuta: screen(() => import('./qiandao_yiganliuta.vue')),
}
