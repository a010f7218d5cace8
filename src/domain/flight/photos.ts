import { flightPhotoFile, type PhotoRow } from '@/domain/local/flights'
import { picZoom } from '@/plugins/camera'
import { rethrowFault } from '@/plugins/phone'

/** A photo of a flight as a page shows it. */
export interface ShownPhoto {
  id: string
  /** A file of the phone or an address; nothing while it is on the drone. */
  thumbnail?: string
  /** What the viewer shows, where that is not the thumbnail. */
  large?: string
  /** The flight app has marked it as showing a defect. */
  danger?: boolean
  /** A report was begun from it, and is not sent yet. */
  begun?: boolean
}
export const shownPhoto = (photo: PhotoRow, card?: string): ShownPhoto => ({
  id: photo.id,
  thumbnail: flightPhotoFile(photo, 'smallfile', card) ?? flightPhotoFile(photo, 'filepath'),
  danger: photo.is_danger === '1',
})

/** Opens the phone's viewer on one photo, with the others beside it. */
export function clickBigPic(photo: ShownPhoto, photos: readonly ShownPhoto[]) {
  const pathOf = ({ large, thumbnail }: ShownPhoto) => (large ?? thumbnail)?.replace(/^file:\/\//, '')
  const path = pathOf(photo)
  const paths = photos.flatMap(shown => pathOf(shown) ?? [])
  if (path) return picZoom(path, paths).catch(rethrowFault)
}
