/*
 * Handles the lengths measured within a span, under guage '3'. One measurement covers a whole
 * span: `reals` holds its lengths and `realIds` their ids, joined by commas in the same order.
 * Seeds, saves and uploads all pass through `ofSpan`, which completes the record from the span.
 */
import { type Answers, no, yes } from '../answers'
import { decoded, lacking } from '../detection/saves'
import { addMenus } from '../menus'
import type { World } from '../world'
import { hoursAgo, inDefects, keep, listOf, measured, named, seedMeasurements, uploadOf } from './measurements'
import { newSpans, spanOf } from './newLine'

addMenus('验收测量', 1105, ['次档距', 'timeSpan'])

inDefects[3] = ['timeSpanList', '次档距']

type Row = Record<string, string>
/** A measurement goes by the id of its span; its lengths have ids of their own. */
function ofSpan(world: World, sent: Row) {
  // The span must exist, so callers check the id first; an unknown one would throw here.
  const { startTowerType, endTowerType, rodsNumbers } = spanOf(world, sent.id)!
  // `towerId` holds the id of the span, not of a tower; a defect raised from it looks up the start
  // tower through that span.
  const more = { towerId: sent.id, inspectionDate: sent.createDateStr, startTowerType, endTowerType, rodsNumbers }
  const createByName = world.person(sent.createById)?.empName
  return named(world, '3', { ...sent, ...more, createByName }, sent.result === '2', sent.createById)
}

seedMeasurements(world =>
  // the older one can be changed no more
  [30, 3].map((hours, index) => {
    const { id, timeSpanRecordList: rows } = newSpans(world)[index]
    // Each measured length is the listed one plus 0.3, so 55 becomes '55.3'.
    const reals = rows.map(row => (Number(row.sDistance) + 0.3).toFixed(1)).join(',')
    const realIds = rows.map(row => `real-${row.id}`).join(',')
    return ofSpan(world, { id, reals, realIds, result: '1', createById: 'u-yangfan', createDateStr: hoursAgo(hours) })
  }),
)

export const answers: Answers = {
  'POST /olvuTimeSpan/list': listOf('3'),
  'POST /olvuTimeSpan/save'(params, world) {
    const sent = decoded(params, 'remarks')
    const refusal = lacking(sent, 'id result createById createDateStr reals realIds')
    if (refusal) return refusal
    const ids = sent.realIds.split(',')
    const rows = spanOf(world, sent.id)?.timeSpanRecordList.length
    // This also turns away an unknown span: its number of rows is undefined, which equals no
    // length.
    if (ids.length !== rows || sent.reals.split(',').length !== rows) return no('保存失败，次档距数量不符')
    // A repeated save is known by its list of ids, so the search uses the ids as sent, before new
    // ones are given out.
    const earlier = measured(world, '3').find(one => one.record.realIds === sent.realIds)
    // An id of '0' stands for a length not saved before: '0,0' becomes two new ids.
    const realIds = ids.map(id => (id === '0' ? world.newId() : id)).join(',')
    keep(world, ofSpan(world, { ...sent, realIds }), earlier)
    return yes(undefined, '1')
  },
  'POST /olvuTimeSpan/uploadCdjRecord': uploadOf(({ recordRealList = [] }, world, createById) => {
    const groups = new Map<string, Row[]>()
    for (const row of recordRealList as Row[]) {
      // Rows with the same span and the same time make up one measurement; another time starts a
      // new one.
      const key = `${row.timeSpanId} ${row.createDateStr}`
      groups.set(key, [...(groups.get(key) ?? []), row])
    }
    return [...groups.values()].map(rows => {
      // A group has at least one row, and what its rows have in common is read from the first.
      const { timeSpanId: id, result, createDateStr, remarks } = rows[0]
      const joined = (member: string) => rows.map(row => row[member]).join(',')
      const lengths = { reals: joined('sDistanceRealStr'), realIds: joined('id') }
      // The check comes first because `ofSpan` cannot take an unknown span; such a group yields
      // false.
      return !!spanOf(world, id) && ofSpan(world, { id, result, createDateStr, remarks, createById, ...lengths })
    })
  }),
}
