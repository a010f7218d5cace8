import { uavdb } from '@/core/database'
import { confirm, loading } from '@/core/feedback'
import { deleteFileByPath } from '@/core/helpers'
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

/** Which files of a photo go with its record. One that lacks the first of them keeps the other. */
export type Files = readonly ('filepath' | 'smallfile')[]
export const bothFiles: Files = ['smallfile', 'filepath']
export const thumbnails: Files = ['smallfile']

/** Takes records from the phone. Their rows go first: one that stayed without its files would pass for unsent. */
export async function deleteRecords(records: readonly FlightRow[], files: Files = []) {
  const ids = records.map(record => record.id)
  // a defect that still waits goes up with the tower's next flight, and needs its photos until then
  const awaited = (await flightDangerFiles.all({ refilename: null })).map(copy => copy.opfileId)
  const photos = files.length ? (await flightPhotos.all({ opid: ids })).filter(({ id }) => !awaited.includes(id)) : []
  await removeFlights(ids)
  await forgetPosts(ids)
  const paths = photos.filter(photo => hasFile(photo[files[0]])).flatMap(photo => files.map(which => photo[which]))
  await loading(async () => {
    for (const path of paths.filter(hasFile)) await deleteFileByPath(fileUrl(path))
  })
}

/** After a data upload the records go, and the pilot says whether their pictures do. */
export async function deleteUploaded(records: readonly FlightRow[], files: Files) {
  const withFiles = await confirm('数据上传', '数据已上传成功，是否删除图片?', { ok: '是', cancel: '否' })
  await deleteRecords(records, withFiles ? files : [])
}

/** With its last record gone, the flight app begins anew. */
export const forgetFlightState = () => uavdb.transaction([projectStatus.remove({})])
