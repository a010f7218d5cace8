import { statesOf } from '@/kit/screen/pageState'

/** The row of a `screens.ts` for a `recordList`. */
export const recordsState = statesOf(() => import('./RecordsPage.vue'))
