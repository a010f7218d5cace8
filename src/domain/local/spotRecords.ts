import { account } from '@/core/context'
import { qavdb } from '@/core/database'
import { type RowOf, table } from '@/core/tables'
import { deleteFileByPath } from '@/plugins/files'

/** A note with photos, voice or clips that was made on the way, without signal. */
export const spotRecords = table(
  'olvu_pat_record',
  {
    id: 'id',
    /** Whose it is, and on which deployment. */
    account: 'text',
    pat_org: 'text',
    pat_user: 'text',
    pat_time: 'text',
    pat_addr: 'text',
    content: 'text',
    longitude_gb: 'text',
    latitude_gb: 'text',
    longitude_baidu: 'text',
    latitude_baidu: 'text',
    longitude_gps: 'text',
    latitude_gps: 'text',
    pat_tower_id: 'text',
    pat_tower_name: 'text',
    /** "1": not reviewed yet. */
    audit_state: 'text',
    /** "1": the server has the record, but not yet all its files. */
    posted: 'text',
  },
  { indexes: [['id'], ['account', 'pat_time']] },
)
export type LocalSpotRecord = RowOf<typeof spotRecords>

export const spotFiles = table(
  'olvu_pat_record_file',
  {
    id: 'id',
    record_id: 'id',
    file_name: 'text',
    /** "1" photo, "2" voice, "3" clip. */
    file_type: 'text',
    file_path: 'text',
    upload_time: 'text',
    /** The length of a voice note, in milliseconds. */
    play_time: 'integer',
    /** The cover of a clip. */
    pic_path: 'text',
    order_num: 'integer',
    /** "1" once the server has it. */
    sent: 'text',
    /** The id that the server gave a clip. Its cover is sent under it. */
    video_id: 'text',
  },
  { indexes: [['record_id']] },
)
export type LocalSpotFile = RowOf<typeof spotFiles>

/** Writes a record with its files, all or nothing. Saved again under its id, it is still one record. */
export const saveSpotRecord = (record: LocalSpotRecord, files: LocalSpotFile[]) =>
  qavdb.transaction([
    spotRecords.remove({ id: record.id }),
    spotFiles.remove({ record_id: record.id }),
    spotRecords.insert({ ...record, account: account() }),
    spotFiles.insert(files),
  ])

/** The user's records of a day ("yyyy-MM-dd"), newest first. */
export const spotRecordsOn = (day: string) =>
  spotRecords.select('WHERE account = ? AND pat_time BETWEEN ? AND ? ORDER BY pat_time DESC, rowid DESC', [
    account(),
    day,
    `${day}~`,
  ])

// ---- the upload ---------------------------------------------------------------------------------------------------

export const markSpotRecordPosted = (id: string) => qavdb.transaction([spotRecords.update({ id }, { posted: '1' })])
export const markSpotFileSent = (id: string, video_id?: string) =>
  qavdb.transaction([spotFiles.update({ id }, { sent: '1', video_id })])
/** Takes a record off the phone, with its files. */
export async function removeSpotRecord(id: string) {
  const files = await spotFiles.all({ record_id: id })
  await qavdb.transaction([spotFiles.remove({ record_id: id }), spotRecords.remove({ id })])
  for (const path of files.flatMap(file => [file.file_path, file.pic_path])) if (path) await deleteFileByPath(path)
}
