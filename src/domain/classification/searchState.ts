import { statesOf } from '@/kit/screen/pageState'

/** The row of a `screens.ts` for a keyword search of a risk library, the server's or the phone's. */
export const searchState = statesOf(() => import('./SearchPage.vue'), 'search')
