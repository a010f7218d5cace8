import { account, context } from '@/core/context'
import { qavdb } from '@/core/database'
import { makeId } from '@/core/ids'
import { type RowOf, table } from '@/core/tables'
import { type DangerFile, dangerFiles, dangerRecords, type LocalDanger } from './dangers'

// ---- the library of parts, which each user downloads for himself ------------------------------------------------

const entry = { id: 'id', user_id: 'text', sort: 'text' } as const
export const partTypes = table('ysxl_part_type', { ...entry, type_name: 'text' })
export const partKinds = table(
  'ysxl_different_parts',
  { ...entry, code: 'text', name: 'text', part_type_id: 'text' },
  { indexes: [['part_type_id']] },
)
const underKind = (name: string) =>
  table(name, { ...entry, name: 'text', different_parts_id: 'text' }, { indexes: [['different_parts_id']] })
export const defectiveParts = underKind('ysxl_defective_parts')
export const defectLocation = underKind('ysxl_defect_location')
export const defectCategory = underKind('ysxl_defect_category')

// ---- defects found at the acceptance of a new line --------------------------------------------------------------

/** The parts ("1") and locations ("2") that were ticked for a defect, in that order. */
export const chosenParts = table(
  'ysxl_qx_associated',
  { id: 'id', part_id: 'text', name: 'text', danger_record_id: 'id', type: 'text', user_id: 'text' },
  { indexes: [['danger_record_id']] },
)
type ChosenPart = RowOf<typeof chosenParts>

/** What was ticked stands in `chosenParts`; a record without rows there has it in its own columns. */
function withParts(record: LocalDanger, rows: ChosenPart[]): LocalDanger {
  const ofRecord = rows.filter(row => row.danger_record_id === record.id)
  if (!ofRecord.length) return record
  const parts = ofRecord.filter(row => row.type === '1')
  const locations = ofRecord.filter(row => row.type !== '1')
  const joined = (ticked: ChosenPart[], column: 'part_id' | 'name') => ticked.map(row => row[column]).join(',')
  return {
    ...record,
    FXLX: joined(parts, 'part_id'),
    FXLXSTR: joined(parts, 'name'),
    FXBX: joined(locations, 'part_id'),
    FXBXSTR: joined(locations, 'name'),
  }
}

/** The acceptance defects that the user has on this phone, newest first: all, or the one of that id. */
export async function keptYsDefects(where: { id?: string } = {}) {
  const mine = { ...where, account: account(), danger_sources: '1' }
  const records = await dangerRecords.all(mine, { order: 'startTimeStr DESC, rowid DESC' })
  const rows = await chosenParts.all({ danger_record_id: records.map(record => record.id) })
  return records.map(record => withParts(record, rows))
}

function partRows(danger_record_id: string, type: '1' | '2', ids = '', names = '') {
  const shared = { danger_record_id, type, user_id: context.user.id }
  const rowOf = (part_id: string, at: number) => ({
    id: makeId(),
    part_id,
    name: names.split(',')[at],
    ...shared,
  })
  return ids ? ids.split(',').map(rowOf) : []
}
const removal = (ids: string[]) => [
  dangerFiles.remove({ record_id: ids }),
  chosenParts.remove({ danger_record_id: ids }),
  dangerRecords.remove({ id: ids }),
]

/** Writes a defect with what was ticked and with its files, all or nothing, in place of the one of that id. */
export function saveYsDefect(record: LocalDanger, files: DangerFile[]) {
  const { id, FXLX, FXLXSTR, FXBX, FXBXSTR } = record
  return qavdb.transaction([
    ...removal([id]),
    dangerRecords.insert({ ...record, account: account(), danger_sources: '1', dangerRecordType: '2' }),
    chosenParts.insert([...partRows(id, '1', FXLX, FXLXSTR), ...partRows(id, '2', FXBX, FXBXSTR)]),
    dangerFiles.insert(files),
  ])
}

/** Removes defects. Their photos and voice notes stay on the phone. */
export const removeYsDefects = (ids: string[]) => qavdb.transaction(removal(ids))
