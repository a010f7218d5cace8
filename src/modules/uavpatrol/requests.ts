/** How far a day plan has come. */
export const planStatus = { unconfirmed: '0', confirmed: '1', unapproved: '10' } as const
/** The draft in which a flight of a fixed wing's plan is written down. */
export const wingDraft = (plan: { id: string }) => `fixRecord_${plan.id}`
/** The draft in which a plan is confirmed on site. */
export const confirmDraft = (plan: { id: string }) => `planDayConfirm_${plan.id}`
/** The `major` of a flight at fixed points (定点飞行), whatever kind of patrol it belongs to. */
export const pointFlight = '3'

/** A tower as the main server offers it for a flight by hand. */
export interface OfferedTower {
  id: string
  lineId?: string
  lineName?: string
  towerName?: string
  towerNo?: string
  jdgps?: string
  wdgps?: string
  orders?: number | string
  voltageGrade?: string
  /** "1" straight, "2" tension. */
  towerProp?: string
  ttshFlag?: string
  ttshIds?: string
  /** "1" the left circuit, "2" the right. */
  ttshSide?: string
  altitudeHeight?: number | string
}
/** A tower with a stored route; the flight app gets it as it came. */
export interface RoutedTower extends OfferedTower {
  towerId?: string
  tower_name?: string
  line_name?: string
}

/** A flight that the server has. */
export interface SentRecord {
  opid: string
  opobjname?: string
  towerName?: string
  intime?: string
  outtime?: string
  opusername?: string
  /** "1" flown by hand, "2" on a route. */
  uavRecordType?: string
}
