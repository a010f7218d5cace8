import { statesOf } from '@/kit/screen/pageState'

/** The row of a `screens.ts` for a check of a tower's position. */
export const towerCheckState = statesOf(() => import('./TowerCheckPage.vue'), 'check')
