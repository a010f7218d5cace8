import { withChart } from '@/kit/chart/library'
import { statesOf } from '@/kit/screen/pageState'

/**
 * The row of a `screens.ts` for a report that needs no page of its own.
 *
 *     attendanceRate: reportState(() => import('./attendanceRate'), 'attendanceRateCtrl')
 */
export const reportState = statesOf(() => import('./ReportPage.vue'))
/** The same for a `drillBoard`. */
export const boardState = statesOf(withChart(() => import('./BoardPage.vue')))
