import { screen, type ScreenTable } from '@/core/screens'

const toDo = () => import('./daiBanForXunShi.vue')
const smart = () => import('./zhinengqiandao.vue')

export const screens: ScreenTable = {
  // only the first follows the user's position by itself
  zhinengqiandao: screen(smart, { title: '智能签到' }),
  zhinengqiandao_fujin: screen(smart, { title: '附近签到' }),
  daiBanForXunShiUpgrades: screen(toDo, { edition: 'daiBanForXunShiUpgrades' }),
  daiBanForXunShiYJ: screen(toDo, { edition: 'daiBanForXunShiYJ' }),
}
