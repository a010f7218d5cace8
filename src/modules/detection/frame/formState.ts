import { statesOf } from '@/kit/screen/pageState'

/**
 * The row of a `screens.ts` for a detection form that needs no page of its own.
 *
 *     addXRry: formState(() => import('./xRay'), 'addXRryCtrl')
 */
export const formState = statesOf(() => import('./DetectionPage.vue'))
