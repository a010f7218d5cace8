import { screen } from '@/core/screens'

const change = () => import('./forms/xiugairenwu.vue')
const monthPlan = () => import('./forms/monthTaskXiaDa.vue')

export const screens = {
  renwuxiadaIndex: screen(() => import('./home/renwuxiadaIndex.vue')),
  renwuxiada: screen(() => import('./forms/renwuxiada.vue')),
  renwuxiadaForTeShu: screen(() => import('./forms/renwuxiadaForTeShu.vue')),
  renwuxiadaForTeShuJianCha: screen(() => import('./forms/renwuxiadaForTeShuJianCha.vue')),
  xiugairenwu: screen(change, { form: 'xiugairenwu' }),
  xiugairenwuForTeShu: screen(change, { form: 'xiugairenwuForTeShu' }),
  monthTaskXiaDa: screen(monthPlan, { special: false }),
  monthTaskXiaDaForTeShu: screen(monthPlan, { special: true }),
  wodefabu: screen(() => import('./published/wodefabu.vue')),
  faBuDetail: screen(() => import('./published/faBuDetail.vue')),
  riguankongList: screen(() => import('./published/riguankongList.vue')),
  xunjiandetail: screen(() => import('./published/xunjiandetail.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
