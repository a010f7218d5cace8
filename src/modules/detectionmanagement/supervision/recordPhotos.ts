import { context } from '@/core/context'
import { alert, loading } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { withReason } from '@/core/refusals'
import { entryOf, takeBack } from '@/core/outbox'
import { type Photo, photoList, toRecord } from '@/kit/photos'
import { deleteFileByPath } from '@/plugins/files'
import { recordDetails } from './requests'

/** Deletes the file of a photo on the phone. A file that is still in the outbox is deleted when it has been sent. */
export async function deleteFile({ file }: Pick<Photo, 'file'>) {
  const waiting = entryOf(file)
  if (waiting) waiting.keep = false
  else if (file) await deleteFileByPath(file)
}

/** Forgets that a photo has been uploaded. Its record was not saved: the next save uploads it under another id. */
export async function forgetUpload(photo: Photo) {
  if (entryOf(photo.file)) await takeBack(photo.file)
  Object.assign(photo, { id: undefined, sent: false, posted: false })
}
/**
 * The photos of a supervision record. New ones are uploaded right before it, and stay on the phone until it is saved.
 */
export function recordPhotos(recordId: () => string) {
  const toThisRecord = toRecord<Photo>({
    owner: recordId,
    when: 'ahead',
    url: '/jsjdPlanDay/upload',
    accepted: 'unrefused',
    fields: () => ({ patrolRecordId: recordId(), userId: context.user.id }),
    listed: () => recordDetails(recordId()),
  })
  const photos = photoList({
    keep: true,
    to(all) {
      const destination = toThisRecord(all)
      async function dropped(photo: Photo) {
        await destination.dropped(photo)
        await deleteFile(photo)
      }
      return { ...destination, dropped, removed: dropped }
    },
  })

  async function deleteSavePhoto(photo: Photo) {
    const params = { id: photo.id, filePath: photo.path }
    const answer = await loading(() => http({ method: 'get', url: '/jsjdPlanDay/deletePic', params }))
    if (ok(answer, '0')) await photos.drop(photo)
    else void alert('巡视', withReason('网络不稳定，请重新删除!', answer))
  }
  const removeNew = photos.remove
  photos.remove = async photo => {
    if (photo.stored) await deleteSavePhoto(photo)
    else await removeNew(photo)
  }
  return photos
}
