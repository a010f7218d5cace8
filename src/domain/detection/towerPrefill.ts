/** The tower that a new record begins with. */
export interface TowerPrefill {
  voltageGrade?: string
  voltageGradeStr?: string
  lineId?: string
  lineName?: string
  towerId?: string
  towerNo?: string
}
