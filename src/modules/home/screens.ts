import { screen, type ScreenTable } from '@/core/screens'

export const screens: ScreenTable = {
  index: screen(() => import('./index.vue'), {}, { root: true }),
  indexForDishi: screen(() => import('./indexForManagers.vue'), { board: 'dishi' }, { root: true }),
  indexForShengji: screen(() => import('./indexForManagers.vue'), { board: 'province' }, { root: true }),
  indexForMore: screen(() => import('./indexForMore.vue')),
  search: screen(() => import('./search.vue')),
  signList: screen(() => import('./signList.vue')),
}
