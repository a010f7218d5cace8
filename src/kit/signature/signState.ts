import { statesOf } from '@/kit/screen/pageState'

/**
 * The row of a `screens.ts` for a signature whose controller says what is signed, and stores it:
 *
 *     sign: signState(() => import('./sign'), 'signCtrl')
 */
export const signState = statesOf(() => import('./SignScreen.vue'), 'params')
