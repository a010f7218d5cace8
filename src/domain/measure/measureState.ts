import { statesOf } from '@/kit/screen/pageState'

/**
 * The row of a `screens.ts` for a measurement's form or detail.
 *
 *     addBoltRate: measureState(() => import('./boltRate'), 'addBoltRateCtrl')
 */
export const measureState = statesOf(() => import('./MeasurePage.vue'))
