import { screen } from '@/core/screens'

const toDo = () => import('./daiBanForXunShi.vue')
const smart = () => import('./zhinengqiandao.vue')

export const screens = {
  zhinengqiandao: screen(smart, { title: '智能签到', follows: true }),
  zhinengqiandao_fujin: screen(smart, { title: '附近签到', follows: false }),
  daiBanForXunShi: screen(toDo, { edition: 'daiBanForXunShi' }),
  daiBanForXunShiUpgrades: screen(toDo, { edition: 'daiBanForXunShiUpgrades' }),
  daiBanForXunShiYJ: screen(toDo, { edition: 'daiBanForXunShiYJ' }),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
