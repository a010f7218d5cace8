/** The members of these lists' rows that no server is known to send. What does not come is not shown. */

type Count = number | string

/** A line of the user's team, and how many of its towers are due. */
export interface WarnedLine {
  id?: string
  lineId?: string
  lineName?: string
  count?: Count
}
/** A tower that is due in a month. */
export interface WarnedTower {
  towerId?: string
  towerName?: string
  ownerName?: string
  /** When it was last patrolled. */
  lastTime?: string
  /** The days from one patrol to the next. */
  inspectcyclemajor?: Count
}
/** A line's detections: `expireCount` are overdue already, `overdueCount` will be soon. */
export interface WarnedDetections {
  lineId?: string
  lineName?: string
  expireCount?: Count
  overdueCount?: Count
}
/** Who looks after some towers, and how many of them are due. */
export interface WarnedOwner {
  ownerId?: string
  ownerName?: string
  unitid?: string
  unitname?: string
  count?: Count
}
export interface TowerPatrol {
  intime?: string
  opusername?: string
}
/** A team or a line of the tower query. */
export interface PatrolledGroup {
  id: string
  name?: string
  lineName?: string
  lineNum?: Count
  towerNum?: Count
  xsNum?: Count
}
/** Who has made a patrol record. */
export interface Patroller {
  opuserid?: string
  opusername?: string
}
