import { qavdb } from '@/core/database'
import { type RecordFor, table } from '@/core/tables'

const towerColumns = [
  'line_tower_id',
  'line1_tower_id',
  'line2_tower_id',
  'line3_tower_id',
  'line4_tower_id',
  'line5_tower_id',
] as const

/** The circuits that hang on one structure: the main one and up to five others, each with a tower of its own. */
export const towerGroups = table(
  'olvu_ttsh',
  {
    line_id: 'text',
    line1_id: 'text',
    line2_id: 'text',
    line3_id: 'text',
    line4_id: 'text',
    line5_id: 'text',
    line_tower_id: 'text',
    line1_tower_id: 'text',
    line2_tower_id: 'text',
    line3_tower_id: 'text',
    line4_tower_id: 'text',
    line5_tower_id: 'text',
  },
  { indexes: towerColumns.map(column => [column]) },
)
export type TowerGroup = RecordFor<typeof towerGroups.members>

export const storeTowerGroups = (sent: Iterable<TowerGroup>) =>
  qavdb.transaction([towerGroups.remove({}), towerGroups.insertFrom(sent, towerGroups.members)])

/** The groups that a tower stands in, each as the ids of its towers, the main circuit's first. */
export async function groupsOf(towerId: string) {
  const found = await towerGroups.select(
    `WHERE ${towerColumns.map(column => `${column} = ?`).join(' OR ')}`,
    towerColumns.map(() => towerId),
  )
  return found.map(group => towerColumns.flatMap(column => group[column] || []))
}
