import { context } from '@/core/context'
import { qavdb } from '@/core/database'
import { type RowOf, table } from '@/core/tables'
import type { WireType } from '@/domain/measure/sag/rating'

/** From -20 °C to 40 °C in steps of five. */
// prettier-ignore
export const sagColumns = [
  'sag_num_f2', 'sag_num_f15', 'sag_num_f1', 'sag_num_f05', 'sag_num0', 'sag_num05', 'sag_num1',
  'sag_num15', 'sag_num2', 'sag_num25', 'sag_num3', 'sag_num35', 'sag_num4',
] as const

const designTable = (name: string) =>
  table(
    name,
    {
      line_id: 'text',
      line_name: 'text',
      start_tower: 'id',
      end_tower: 'id',
      start_tower_no: 'text',
      end_tower_no: 'text',
      nominal_height: 'text',
      start_span_length: 'text',
      /** The length of the span before this one and that of the span behind it, joined by a comma. */
      end_span_length: 'text',
      ...(Object.fromEntries(sagColumns.map(column => [column, 'text'])) as Record<
        (typeof sagColumns)[number],
        'text'
      >),
      user_id: 'text',
    },
    { indexes: [['user_id', 'line_id']] },
  )
/** The spans of new lines with their design sags: a table for each kind of wire. */
const designTables = {
  '1': designTable('dsj_ground_line'),
  '2': designTable('olvu_optic_cable'),
  '3': designTable('dsj_daoxian'),
}
export type DesignRow = RowOf<(typeof designTables)['3']>
const allTables = Object.values(designTables)
const mine = () => ({ user_id: context.user.id })

/** The line's spans; a row that is stored twice comes once. */
export async function designRows(wire: WireType, line_id: string) {
  const rows = await designTables[wire].all({ ...mine(), line_id }, { order: 'start_tower_no' })
  return [...new Map(rows.map(row => [JSON.stringify(row), row])).values()]
}

/** Replaces what the user has of that line. */
export function storeDesignRows(line_id: string, rows: { wire: WireType; row: DesignRow }[]) {
  const whose = { ...mine(), line_id }
  return qavdb.transaction(
    Object.entries(designTables).flatMap(([type, table]) => [
      table.remove(whose),
      table.insert(rows.filter(({ wire }) => wire === type).map(({ row }) => ({ ...row, ...whose }))),
    ]),
  )
}
export const clearDesignRows = () => qavdb.transaction(allTables.map(table => table.remove(mine())))

/** The lines of which the user has design sags, and of how many spans. */
export function designedLines() {
  const spans = allTables.map(({ name }) => `SELECT line_id, line_name, start_tower FROM ${name} WHERE user_id = ?`)
  return qavdb.all<{ id: string; name?: string; count: number }>(
    `SELECT line_id AS id, line_name AS name, count(DISTINCT start_tower) AS count
     FROM (${spans.join(' UNION ALL ')}) GROUP BY line_id ORDER BY line_name`,
    allTables.map(() => context.user.id),
  )
}
