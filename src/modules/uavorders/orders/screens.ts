import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

const list = () => import('./gzrwdlist')
const form = () => import('./gzrwdAdd.vue')
const detail = () => import('./gzrwdDetail.vue')
const end = () => import('./gzrwdzj.vue')
const [city, province] = [{ edition: 'city' }, { edition: 'province' }] as const
export const screens = {
  gzrwdlistDangerRecord: listState(list, 'gzrwdlistCtrl', city),
  gzrwdAdd: screen(form, city),
  gzrwdDetail: screen(detail, city),
  gzrwdzj: screen(end, city),
  provinceGzrwdlistDangerRecord: listState(list, 'gzrwdlistCtrl', province),
  provinceGzrwdAdd: screen(form, province),
  provinceGzrwdDetail: screen(detail, province),
  provinceGzrwdzj: screen(end, province),
  provinceChangeWorkTask: screen(() => import('./provinceChangeWorkTask.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
