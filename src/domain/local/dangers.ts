import { account, context } from '@/core/context'
import { qavdb, type Value } from '@/core/database'
import { type RowOf, table } from '@/core/tables'
import { deleteFileByPath } from '@/plugins/files'

/** What a report says under the same names in its form and here: a row is all that stores a new field, and opens it again. */
const formColumns = {
  /** "1" hazard, "2" defect, else risk. */
  dangerRecordType: 'text',
  /** Its grade. For a defect of an acceptance: "1" only saved, "2" submitted. */
  dangerRange: 'text',
  /** Its detailed class, and what that is called. */
  defect_type: 'text',
  defectTypeStr: 'text',
  recordRemarks: 'text',
} as const
export type FormColumns = Partial<Record<keyof typeof formColumns, string>>
/** These of a form, or of a row. */
export const formColumnsOf = (report: FormColumns): FormColumns =>
  Object.fromEntries((Object.keys(formColumns) as (keyof FormColumns)[]).map(name => [name, report[name]]))

/**
 * A risk, hazard or defect that was recorded without signal. The upload posts each column under the name it has here.
 */
export const dangerRecords = table(
  'OLVU_DANGER_RECORD',
  {
    id: 'id',
    /** Whose it is, and on which deployment. Only the phone knows this column: it is not sent. */
    account: 'text',
    /** "1": the server has the record, but not yet all its files. Not sent either. */
    posted: 'text',
    /** "1": a visit carried some of its columns. The server lacks the others, or all if the visit did not arrive. */
    carried: 'text',
    current: 'text',
    recordUserId: 'text',
    startTimeStr: 'text',
    ...formColumns,
    /** "1" is a defect found at the acceptance of a new line: those have an upload of their own. */
    danger_sources: 'text',
    /** The six levels of its classification, from the facility to the appearance, and their labels. */
    SDSS: 'text',
    SBLX: 'text',
    SDSB: 'text',
    SBBJ: 'text',
    FXLX: 'text',
    FXBX: 'text',
    sdssstr: 'text',
    SBLXSTR: 'text',
    SDSBSTR: 'text',
    SBBJSTR: 'text',
    FXLXSTR: 'text',
    FXBXSTR: 'text',
    recordLine: 'text',
    recordTower: 'text',
    recordJdGps: 'text',
    recordWdGps: 'text',
    recordTowerName: 'text',
    // only a defect of an acceptance has these
    recordLineName: 'text',
    towerNo: 'text',
    /** Its category, and what that is called. */
    qxlb: 'text',
    qxlbstr: 'text',
    /** Its standard description. */
    recordFinishRemarks: 'text',
    /** The number of the steel part of the tower (塔材) that has the defect. */
    danger_area: 'text',
    accept_flag: 'text',
    guage: 'text',
  },
  { indexes: [['id'], ['account'], ['recordTower']] },
)
export type LocalDanger = RowOf<typeof dangerRecords>

/** A second table of problems, which some shells fill, with more columns than these; no screen here writes it. */
export const dsDangerRecords = table('DS_DANGER_RECORD', {
  id: 'id',
  posted: 'text',
  current: 'text',
  recordTower: 'text',
  startTimeStr: 'text',
})

export const dangerFiles = table(
  'danger_file',
  {
    id: 'id',
    record_id: 'id',
    filepath: 'text',
    /** "1" photo, "2" voice note. */
    type: 'text',
    /** A voice note's length, in whole seconds. */
    millisecond: 'text',
    order_num: 'integer',
    show: 'text',
    /** "1": it has gone up ahead of its record. */
    sent: 'text',
  },
  { indexes: [['id'], ['record_id']] },
)
export type DangerFile = RowOf<typeof dangerFiles>

/** The problems that whoever is logged in has found on patrol, oldest first: all, or those at one tower. */
export async function myDangers(where: { recordTower?: string } = {}) {
  const rows = await dangerRecords.all({ ...where, account: account() })
  return rows.filter(row => row.danger_sources !== '1')
}
/** What a tower's check-in screen and its row in a list show of the problems found there, by whomever. */
export const dangersAt = (recordTower: string | string[]) => dangerRecords.all({ recordTower })

/** How many of the user's problems wait in either table. */
export const dangersWaiting = async () =>
  (await myDangers()).length + (await dsDangerRecords.count({ current: context.user.id }))
/** A problem with all its columns: a shell may have filled more than are named here. */
export const wholeProblem = (id: string, table: Problems) =>
  qavdb.one<Record<string, Value>>(`SELECT * FROM ${table.name} WHERE id = ?`, [id])

/** Writes a problem with its files, all or nothing. Saved again under its id, it is still one record. */
export const saveDanger = (record: LocalDanger, files: DangerFile[]) =>
  qavdb.transaction([
    dangerRecords.remove({ id: record.id }),
    dangerFiles.remove({ record_id: record.id }),
    dangerRecords.insert({ ...record, account: account() }),
    dangerFiles.insert(files),
  ])

// ---- the upload ---------------------------------------------------------------------------------------------------

type Problems = typeof dangerRecords | typeof dsDangerRecords
export const markDangerPosted = (id: string, table: Problems = dangerRecords) =>
  qavdb.transaction([table.update({ id }, { posted: '1' })])
export const markDangersCarried = (ids: string[]) =>
  qavdb.transaction([dangerRecords.update({ id: ids }, { carried: '1' })])
export const correctDanger = (id: string, corrected: Pick<LocalDanger, 'recordRemarks' | 'dangerRange'>) =>
  qavdb.transaction([dangerRecords.update({ id }, corrected)])
export const markDangerFileSent = (id: string) => qavdb.transaction([dangerFiles.update({ id }, { sent: '1' })])
export async function removeDangerFile({ id, filepath }: DangerFile) {
  await qavdb.transaction([dangerFiles.remove({ id })])
  if (filepath) await deleteFileByPath(filepath)
}
/** Takes a problem off the phone, with its files. */
export async function removeDanger(id: string, table: Problems = dangerRecords) {
  const files = await dangerFiles.all({ record_id: id })
  await qavdb.transaction([dangerFiles.remove({ record_id: id }), table.remove({ id })])
  for (const { filepath } of files) if (filepath) await deleteFileByPath(filepath)
}
