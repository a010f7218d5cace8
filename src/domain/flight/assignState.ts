import { statesOf } from '@/kit/screen/pageState'

/** The row of a `screens.ts` for the screen on which a flight's photos get their parts. */
export const assignState = statesOf(() => import('./AssignPage.vue'))
