import { statesOf } from '@/kit/screen/pageState'

/**
 * The row of a `screens.ts` for a list that needs no page of its own.
 *
 *     signList: listState(() => import('./signList'), 'signListCtrl')
 */
export const listState = statesOf(() => import('./ListPage.vue'))
