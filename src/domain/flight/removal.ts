import { qavdb, uavdb } from '@/core/database'
import { confirm, loading } from '@/core/feedback'
import { deleteFileByPath } from '@/core/helpers'
import { type RowOf, table } from '@/core/tables'
import {
  fileUrl,
  flightDangerFiles,
  flightPhotos,
  type FlightRow,
  hasFile,
  projectStatus,
  removeFlights,
} from '@/domain/local/flights'
import { forgetPosts } from './posted'

/** Which files of a photo go with its record. Their order matters: a photo that lacks the first keeps the other. */
export type Files = readonly ('filepath' | 'smallfile')[]
export const bothFiles: Files = ['smallfile', 'filepath']
export const thumbnails: Files = ['smallfile']

/** Files that are to go as soon as no defect waits for them; `id` is their photo's. */
const filesOfDefects = table('flight_defect_file', { id: 'id', path: 'text' })
type Going = RowOf<typeof filesOfDefects>
const remember = (all: Going[]) => qavdb.transaction([filesOfDefects.remove({}), filesOfDefects.insert(all)])

/** Takes records from the phone. Their rows go first: one that stayed without its files would pass for unsent. */
export async function deleteRecords(records: readonly FlightRow[], files: Files = []) {
  const ids = records.map(record => record.id)
  const photos = files.length ? await flightPhotos.all({ opid: ids }) : []
  await removeFlights(ids)
  await forgetPosts(ids)
  const going = photos
    .filter(photo => hasFile(photo[files[0]]))
    .flatMap(photo => files.map(which => ({ id: photo.id, path: photo[which] })))
  // a defect that still waits goes up with the tower's next flight, and needs its photos until then
  const waiting = (await flightDangerFiles.all({ refilename: null })).map(copy => copy.opfileId)
  const all = [...going, ...(await filesOfDefects.all())]
  // what an app that is closed in the middle leaves goes with the next records
  await remember(all)
  const [later, now] = [true, false].map(waits => all.filter(file => waiting.includes(file.id) === waits))
  await loading(async () => {
    for (const { path } of now) if (hasFile(path)) await deleteFileByPath(fileUrl(path))
  })
  await remember(later)
}

/** After a data upload the records go, and the pilot says whether their pictures do. */
export async function deleteUploaded(records: readonly FlightRow[], files: Files) {
  const withFiles = await confirm('数据上传', '数据已上传成功，是否删除图片?', { ok: '是', cancel: '否' })
  await deleteRecords(records, withFiles ? files : [])
}

/** With its last record gone, the flight app begins anew. */
export const forgetFlightState = () => uavdb.transaction([projectStatus.remove({})])
