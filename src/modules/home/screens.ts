import { screen } from '@/core/screens'

export const screens = {
  index: screen(() => import('./index.vue'), {}, { root: true }),
  indexForDishi: screen(() => import('./indexForManagers.vue'), { board: 'dishi' }, { root: true }),
  indexForShengji: screen(() => import('./indexForManagers.vue'), { board: 'province' }, { root: true }),
  indexForMore: screen(() => import('./indexForMore.vue')),
  search: screen(() => import('./search.vue')),
  signList: screen(() => import('./signList.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
