/** What these screens assume of the servers. A member that does not come is not shown. */

/** The codes by which the rates of lines are asked for. Those of manual and specialised patrols are a guess. */
export const rateCodes = { machine: '3', manual: '4', professional: '5', specialised: '6' } as const

/** A tower that a rate counts, or a camera on a tower. */
export interface ListedTower {
  towerName?: string
  lineName?: string
  deviceName?: string
  xunshiTime?: string
}
/** A tower with defects or hazards. */
export interface TroubledTower {
  towerName?: string
  qxNums?: number | string
  yhNums?: number | string
}
/** The periods with the codes 1 to 3. */
export const periods = ['本周', '本月', '本季']
