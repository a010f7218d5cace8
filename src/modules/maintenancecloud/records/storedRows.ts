import { asList } from '@/core/locals'
import { enterInto } from '@/kit/form/entries'
import type { DayRecord, DefectRow, EnteredRecord, LineTower, Section } from './record'

/** What a section is known by, as it has no id. */
export const endsOf = ({ startTowerId, endTowerId }: Section) => `${startTowerId} ${endTowerId}`

/**
 * The lists of which the cloud may have rows already. A row is known by its `idOf`, and under `taken` the form
 * remembers those that it has taken over from the cloud, also when the user has deleted them since.
 */
const lists = {
  sectionList: { idOf: row => endsOf(row), taken: 'takenSections' },
  towerList: { idOf: row => row.towerId, taken: 'takenTowers' },
  defectRecordList: { idOf: row => row.id, taken: 'takenDefects' },
} satisfies Partial<Record<keyof DayRecord, { idOf(row: Row): string; taken: keyof EnteredRecord }>>
type Row = Section & LineTower & DefectRow
type Key = keyof typeof lists
const keys = Object.keys(lists) as Key[]
const rowsIn = (record: DayRecord, key: Key) => (record[key] ?? []) as Row[]

/** What the form has taken over when it begins with this record. */
export const takenFrom = (record: DayRecord): Partial<EnteredRecord> =>
  Object.fromEntries(keys.map(key => [lists[key].taken, rowsIn(record, key).map(lists[key].idOf)]))

/** Enters what the user has changed. With a list the draft also keeps which rows it has taken over from the cloud. */
export function enterRows(record: EnteredRecord, values: Partial<DayRecord>) {
  const taken = keys.filter(key => key in values).map(key => [lists[key].taken, asList(record[lists[key].taken])])
  enterInto(record, { ...values, ...Object.fromEntries(taken) })
}

/** Adds the cloud's rows that the form has not taken over yet: a list may have been begun where there was no signal. */
export function joinStored(record: EnteredRecord, stored: DayRecord) {
  for (const key of keys) {
    const { idOf, taken } = lists[key]
    const known = [...asList(record[taken]), ...rowsIn(record, key).map(idOf)]
    const missing = rowsIn(stored, key).filter(row => !known.includes(idOf(row)))
    if (!missing.length) continue
    const rows = JSON.parse(JSON.stringify([...missing, ...rowsIn(record, key)]))
    Object.assign(record, { [key]: rows, [taken]: [...asList(record[taken]), ...missing.map(idOf)] })
  }
}
