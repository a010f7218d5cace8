/** What these screens take for granted of the servers. A member that does not come is not shown. */

/** The codes of the rates by line; those of the manual and the specialised patrol are our reading of the series. */
export const rateCodes = { machine: '3', manual: '4', professional: '5', specialised: '6' } as const

/** A tower behind a rate, or a camera on one. */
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
/** What the period codes 1 to 3 stand for. */
export const periods = ['本周', '本月', '本季']
