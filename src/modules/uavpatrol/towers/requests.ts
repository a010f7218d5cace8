import type { PlanTowerRow } from '@/domain/flight/towerList'

/** A row of a plan's list: a tower, or on the tab "已巡视" the record of a flight. */
export interface TourRow extends PlanTowerRow {
  opid?: string
  /** "1" a record that the server has whole, "2" one on the phone. */
  opType?: string
  dayTaskTowerId?: string
  opobjname?: string
  intime?: string
  outtime?: string
  opusername?: string
  uavType?: string
  /** "1" flown by hand, "2" on a route. */
  uavRecordType?: string
  /** A photo of it is still on the drone. */
  needXiazaiFlag?: boolean
}

/** How many towers are to be patrolled, unfinished, and patrolled. */
export type StatusNums = Partial<Record<'dxsNums' | 'wwcNums' | 'yxsNums', number | string>>
export type PlanProgress = Partial<Record<'unTowerNum' | 'doneTowerNum' | 'towerNum', number | string>>

export interface TowerParts {
  towerId: string
  towerPartsList?: object[]
  /** The parts of the other circuit on the same structure. */
  ttshOpParts?: object[]
}
export interface TowerRoute {
  towerId: string
  pointList?: object[]
}

/** A flight on the phone, as the server is told of it. The server decides whether its tower is done. */
export interface FlownEntry {
  /** The id of the tower's row in the plan. */
  id?: string
  towerId?: string
  dayTaskId?: string
  /** How many photos it has. */
  yxsNums: number
  status?: string
  flightType?: string
}
