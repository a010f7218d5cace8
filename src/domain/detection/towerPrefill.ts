/** A tower as a record names it, which may begin with that. */
export interface TowerPrefill {
  voltageGrade?: string
  voltageGradeStr?: string
  lineId?: string
  lineName?: string
  towerId?: string
  towerNo?: string
}
