import { context } from '@/core/context'
import { alert, loading, toast } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { toRecord } from '@/kit/photos/destinations'
import { type Photo, photoList } from '@/kit/photos/photoList'
import { recordDetails } from './requests'

/** The photos of a supervision record; new ones go up with a save. */
export function recordPhotos(recordId: () => string) {
  const photos = photoList({
    to: toRecord({
      owner: recordId,
      when: 'ahead',
      url: '/jsjdPlanDay/upload',
      accepted: 'unrefused',
      fields: () => ({ patrolRecordId: recordId(), userId: context.user.id }),
      listed: () => recordDetails(recordId()),
    }),
  })

  async function deleteSavePhoto(photo: Photo) {
    const params = { id: photo.id, filePath: photo.path }
    const answer = await loading(() => http({ method: 'get', url: '/jsjdPlanDay/deletePic', params }))
    if (ok(answer, '0')) await photos.drop(photo)
    else void alert('巡视', '网络不稳定，请重新删除!')
  }
  const removeNew = photos.remove
  photos.remove = async photo => {
    if (photo.stored) await deleteSavePhoto(photo)
    // the server names a photo only in a saved record: taken out here, it would stay there unseen
    else if (photo.sent) toast('该照片已上传，请保存记录后再删除')
    else await removeNew(photo)
  }
  return photos
}
