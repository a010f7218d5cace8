/*
 * Declares this module's screens with their lazily imported code and fixed parameters, and adds
 * them to the `States` of '@/core/screens'. The city's and the province's boards share one
 * component and differ by `board`.
 */
import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

export const screens = {
  index: screen(() => import('./index.vue'), {}, { root: true }),
  indexForDishi: screen(() => import('./indexForManagers.vue'), { board: 'dishi' }, { root: true }),
  indexForShengji: screen(() => import('./indexForManagers.vue'), { board: 'province' }, { root: true }),
  // the same boards over the home of a user who only looks at them
  cityBoard: screen(() => import('./indexForManagers.vue'), { board: 'dishi' }),
  provinceBoard: screen(() => import('./indexForManagers.vue'), { board: 'province' }),
  indexForMore: screen(() => import('./indexForMore.vue')),
  search: screen(() => import('./search.vue')),
  signList: listState(() => import('./signList'), 'signListCtrl'),
}
/**
 * An interface can extend a named type but not a `typeof` expression, hence this alias. Through it
 * an entry added above is part of `States` too.
 */
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
