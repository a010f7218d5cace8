import { context } from '@/core/context'
import { qavdb } from '@/core/database'
import { type RecordFor, table } from '@/core/tables'

/** The spans that carry spacer rods. */
export const spans = table(
  'olvu_time_span',
  {
    id: 'id',
    line_id: 'text',
    line_name: 'text',
    start_tower: 'text',
    start_tower_no: 'text',
    end_tower: 'text',
    end_tower_no: 'text',
    s_distance: 'text',
    start_tower_type: 'text',
    end_tower_type: 'text',
    rods_numbers: 'text',
    dept_id: 'text',
    user_id: 'text',
  },
  { indexes: [['id'], ['user_id', 'line_id']] },
)
const spanMembers = {
  ...spans.membersWithout('dept_id', 'user_id'),
  start_tower_type: 'startTowerModel',
  end_tower_type: 'endTowerModel',
} as const

/** The stretches between a span's rods: the length each was designed for, and in `s_name` its number. */
export const subSpans = table(
  'olvu_time_span_record',
  { id: 'id', time_span_id: 'text', s_distance: 'text', s_name: 'text', dept_id: 'text', user_id: 'text' },
  { indexes: [['id'], ['time_span_id']] },
)
const subSpanMembers = subSpans.membersWithout('dept_id', 'user_id')

type SentSubSpan = RecordFor<typeof subSpanMembers>
export type SentSpan = RecordFor<typeof spanMembers> & { timeSpanRecordList?: SentSubSpan[] }

/**
 * Replaces the user's rows of these ids. What the server no longer sends stays until he clears the spans. `counted`
 * passes the rows on, and counts them for the progress.
 */
export function storeSpans(
  sent: readonly SentSpan[],
  parts: readonly SentSubSpan[],
  counted: <R extends object>(list: readonly R[]) => Iterable<R>,
) {
  const whose = { user_id: context.user.id, dept_id: context.user.deptId }
  // "+" keeps the database from searching by the user, who has most of the rows
  const removeEach = (name: string, records: readonly { id?: unknown }[]) => ({
    sql: `DELETE FROM ${name} WHERE id = ? AND +user_id = ?`,
    rows: records.map(({ id }) => [String(id), String(whose.user_id)]),
  })
  return qavdb.transaction([
    removeEach(spans.name, sent),
    removeEach(subSpans.name, parts),
    spans.insertFrom(counted(sent), spanMembers, whose),
    subSpans.insertFrom(counted(parts), subSpanMembers, whose),
  ])
}

export function clearSpans() {
  const mine = { user_id: context.user.id }
  return qavdb.transaction([spans.remove(mine), subSpans.remove(mine)])
}

/** The names of the lines whose spans the user has, with how many; with a text, the names that hold it. */
export const spanLines = (text: string, limit: number, offset: number) =>
  qavdb.all<{ name: string; count: number }>(
    `SELECT line_name AS name, count(1) AS count FROM ${spans.name}
     WHERE user_id = ? AND instr(lower(coalesce(line_name, '')), lower(?)) GROUP BY line_name ORDER BY line_name LIMIT ? OFFSET ?`,
    [context.user.id, text, limit, offset],
  )
export async function spanLineIds() {
  const sql = `SELECT DISTINCT line_id AS id FROM ${spans.name} WHERE user_id = ?`
  return (await qavdb.all<{ id: string }>(sql, [context.user.id])).map(line => line.id)
}
export const linesOfSpans = () =>
  qavdb.all<{ lineId: string; lineName: string }>(
    `SELECT line_id AS lineId, line_name AS lineName FROM ${spans.name}
      WHERE user_id = ? GROUP BY line_id ORDER BY line_name`,
    [context.user.id],
  )
