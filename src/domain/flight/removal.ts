import { qavdb, uavdb } from '@/core/database'
import { confirm, loading } from '@/core/feedback'
import { deleteFileByPath } from '@/core/helpers'
import { entryOf } from '@/core/outbox'
import { type RowOf, table } from '@/core/tables'
import {
  fileUrl,
  flightDangerFiles,
  flightPhotos,
  type FlightRow,
  flights,
  hasFile,
  projectStatus,
  removeFlights,
} from '@/domain/local/flights'
import { forgetPosts } from './posted'

/** Which files of a photo go with its record. Their order matters: a photo that lacks the first keeps the other. */
export type Files = readonly ('filepath' | 'smallfile')[]
export const bothFiles: Files = ['smallfile', 'filepath']
export const thumbnails: Files = ['smallfile']

/** Files that are to go with the record `opid`, and not before no defect waits for them; `id` is their photo's. */
const goingFiles = table('flight_defect_file', { id: 'id', opid: 'id', path: 'text' })
const remember = (all: RowOf<typeof goingFiles>[]) =>
  qavdb
    .transaction([goingFiles.remove({}), goingFiles.insert(all)])
    // a full phone must still be able to delete
    .catch(failure => console.warn('files not noted', failure))

/**
 * Takes records from the phone. Their rows go before their files: one that stayed without these would pass for unsent.
 * What an app that is closed in the middle leaves goes with the next records.
 */
export async function deleteRecords(records: readonly FlightRow[], files: Files = []) {
  const ids = records.map(record => record.id)
  const photos = files.length ? await flightPhotos.all({ opid: ids }) : []
  const there = (await flights.all()).map(record => record.id)
  const all = [
    ...photos
      .filter(photo => hasFile(photo[files[0]]))
      .flatMap(photo => files.map(which => ({ id: photo.id, opid: photo.opid, path: photo[which] }))),
    // the app may have been closed before the record went: it keeps its files until it is deleted anew
    ...(await goingFiles.all()).filter(({ opid }) => !there.includes(opid)),
  ]
  await remember(all)
  await removeFlights(ids)
  await forgetPosts(ids)
  // a defect that still waits goes up with the tower's next flight, and needs its photos until then
  const waiting = (await flightDangerFiles.all({ refilename: null })).map(copy => copy.opfileId)
  const later: typeof all = []
  await loading(async () => {
    for (const file of all.filter(({ path }) => hasFile(path))) {
      const address = fileUrl(file.path!)
      // one that was reported at once may not have gone up yet either
      if (waiting.includes(file.id) || entryOf(address)) later.push(file)
      else await deleteFileByPath(address)
    }
  })
  await remember(later)
}

/** After a data upload the records go, and the pilot says whether their pictures do. */
export async function deleteUploaded(records: readonly FlightRow[], files: Files) {
  if (!records.length) return
  const withFiles = await confirm('数据上传', '数据已上传成功，是否删除图片?', { ok: '是', cancel: '否' })
  await deleteRecords(records, withFiles ? files : [])
}

/** With its last record gone, the flight app begins anew. */
export const forgetFlightState = () => uavdb.transaction([projectStatus.remove({})])
