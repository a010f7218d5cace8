import { statesOf } from '@/kit/screen/pageState'

/**
 * The row of a `screens.ts` for a detection form that needs no page of its own.
 *
 *     addXRry: formState(() => import('./spotForm'), 'addXRryCtrl')
 */
export const formState = statesOf(() => import('./DetectionPage.vue'))
