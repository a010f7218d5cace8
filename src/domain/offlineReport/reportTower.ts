import { planTowers } from '@/domain/local/plans'
import { type LocalTower, metresTo, type Point } from '@/domain/local/towers'

/** A tower as the phone's tables hold it: downloaded, or that of a task or plan, whose own `id` is not the tower's. */
export type TowerRow = Partial<Pick<LocalTower, 'id' | 'tower_name' | 'line_id' | 'longitude_gps' | 'latitude_gps'>> & {
  tower_id?: string
}

/** The tower that an offline report is about. */
export interface OfflineTower {
  id: string
  towerName: string
  lineId?: string
  longitude_gps?: string
  latitude_gps?: string
}

/** A row that names no tower (a channel has none) gives nothing. */
export function toReportTower(row: TowerRow = {}): OfflineTower | undefined {
  const { tower_name = '', line_id, longitude_gps, latitude_gps } = row
  const id = row.tower_id || row.id
  return id ? { id, towerName: tower_name, lineId: line_id, longitude_gps, latitude_gps } : undefined
}

/** The towers of all downloaded plans within a kilometre. */
export const planTowersNear = async (at: Point) => (await planTowers.all()).filter(row => metresTo(at, row) <= 1000)
