import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'
import { statesOf } from '@/kit/screen/pageState'

const form = statesOf(() => import('./ApplicationPage.vue'))
const kinds = () => import('./kinds')
const indexes = () => import('./indexes')
const detail = () => import('./paperDetail.vue')
const pad = () => import('@/kit/signature/SignScreen.vue')

export const screens = {
  wxgl: listState(indexes, 'WxglCtrl'),
  wxsq: form(kinds, 'WxsqCtrl'),
  wxglDetail: screen(detail, { title: '维修申请详情' }),
  jcgl: listState(indexes, 'JcglCtrl'),
  jcsq: form(kinds, 'JcsqCtrl'),
  jcsqDetail: screen(detail, { title: '检测申请详情', inspection: true }),
  bfglIndex: listState(indexes, 'bfglIndexCtrl'),
  bfsq: form(() => import('./scrap'), 'BfsqCtrl'),
  bfglDetail: screen(detail, { title: '报废申请详情' }),
  jcsqSign: screen(pad),
  bfglSign: screen(pad),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
