import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

export const screens = {
  wuziruku: screen(() => import('./wuziruku.vue')),
  chooseHuowei: screen(() => import('./chooseHuowei.vue')),
  rkgllb: listState(() => import('./rkgllb'), 'rkgllbCtrl'),
  rksqdmx: listState(() => import('./rksqdmx'), 'rksqdmxCtrl'),
  subRk: screen(() => import('./subRk.vue')),
  rkSq: screen(() => import('./rkSq.vue')),
  bfrk: listState(() => import('./bfrk'), 'bfrkCtrl'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
