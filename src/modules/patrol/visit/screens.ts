import { screen } from '@/core/screens'

export const screens = {
  qianDao: screen(() => import('./qianDao.vue')),
  qianDaoTaskList: screen(() => import('./qianDaoTaskList.vue')),
  riChangXunShi: screen(() => import('./riChangXunShi.vue'), { item: 'zhouqi' }),
  qiandao_yiganliuta: screen(() => import('./qiandao_yiganliuta.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
