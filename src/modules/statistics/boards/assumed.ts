import type { Figure } from '../reports/shared'

/** The members of the boards' answers that no server is known to send. What does not come is not drawn. */

/** The problems of one unit or one month, by grade. */
export interface GradeCounts {
  id?: string
  general?: Figure
  serious?: Figure
  critical?: Figure
}
/** The ids of the units whose online rate is shown, in the order of their names. */
export interface OnlineUnits {
  idList: string[]
}
/** The choices of `sankuaFlag`. That "1" means yes is known from the patrol lists. */
export const crossingFlags = [
  { label: '是', value: '1' },
  { label: '否', value: '0' },
]
