import { statesOf } from '@/kit/screen/pageState'

/** The row of a `screens.ts` for a `flightRecordList`. */
export const recordsState = statesOf(() => import('./RecordsPage.vue'))
