import type { Statement } from '@/core/database'
import {
  dangersOf,
  fileUrl,
  flightDangerFiles,
  flightPhotos,
  type FlightRow,
  hasFile,
  type PhotoRow,
} from '@/domain/local/flights'

/** A photo that the upload of a record has to send. */
export interface DuePhoto {
  photo: PhotoRow
  /** Empty where the file is gone: the upload finds nothing there, and asks the pilot. */
  file: string
  /** An earlier run has sent it. */
  isSent: boolean
  /** Writes down the name that the server has given it. */
  arrived: (refilename?: string) => Statement[]
}
interface Sizes {
  /** The full photos, else the thumbnails. */
  full: boolean
  /** The folder of the drone's memory card, where one is connected. */
  card?: string
  /** Photos that are still on the drone are left out. */
  onPhoneOnly?: boolean
}

function photosOfRecord(photos: PhotoRow[], { full, card, onPhoneOnly }: Sizes): DuePhoto[] {
  const save_flag = full ? '2' : '1'
  return photos.flatMap(photo => {
    const path = full ? photo.filepath : photo.smallfile || photo.filepath
    const due = {
      photo,
      // a server that has the full photo needs no thumbnail
      isSent: photo.save_flag === '2' || photo.save_flag === save_flag,
      arrived: (refilename?: string) => [
        flightPhotos.update({ id: photo.id }, { refilename, save_flag }),
        flightDangerFiles.update({ opfileId: photo.id }, { refilename }),
      ],
    }
    if (hasFile(path)) return { ...due, file: fileUrl(path) }
    // by a path that names no file, the flight app marks a file that will never come
    const willNeverCome = !!path
    if (willNeverCome || onPhoneOnly) return []
    return { ...due, file: card && photo.djfilename ? `file://${card}/${photo.djfilename}` : '' }
  })
}

/** Photos that only the record's defects still have, because the pilot has deleted the photo or its whole flight. */
async function photosOfDefects(record: FlightRow): Promise<DuePhoto[]> {
  const opid = (await dangersOf(record)).map(danger => danger.id)
  const copies = await flightDangerFiles.all({ opid, refilename: null })
  const originals = (await flightPhotos.all({ id: copies.map(copy => copy.opfileId) })).map(photo => photo.id)
  return copies.flatMap(copy => {
    const path = [copy.filepath, copy.smallfile].find(hasFile)
    if (!path || originals.includes(copy.opfileId)) return []
    const photo = { ...copy, lineName: record.line_name, towerNo: record.tower_no }
    const arrived = (refilename?: string) => [flightDangerFiles.update({ id: copy.id }, { refilename })]
    return { photo, file: fileUrl(path), isSent: false, arrived }
  })
}

export const duePhotos = async (record: FlightRow, photos: PhotoRow[], sizes: Sizes) => [
  ...photosOfRecord(photos, sizes),
  ...(await photosOfDefects(record)),
]
