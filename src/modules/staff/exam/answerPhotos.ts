import { alert, loading, toast } from '@/core/feedback'
import { ok, RequestFailed } from '@/core/http'
import { entryOf, takeBack, waitingFor } from '@/core/outbox'
import { toRecord } from '@/kit/photos/destinations'
import { type Photo, photoList } from '@/kit/photos/photoList'
import { onServer } from '@/kit/record/storedFiles'
import { previewOf } from '@/plugins/files'
import { examHttp, type PaperQuestion } from './requests'

const slots = ['照片1', '照片2', '照片3']
const indexOf = ({ slot = '' }: Photo) => slots.indexOf(slot) + 1
const camera = { quality: 100, targetWidth: 600, targetHeight: 800, saveToPhotoAlbum: true, correctOrientation: true }

/** Up to three photos that answer a question in place of words, or beside them. */
export function answerPhotos({ id, pics = {} }: PaperQuestion, mayAdd: () => boolean) {
  async function removePic(photo: Photo) {
    const answer = await loading(() => examHttp('post', 'removePic', { id, index: indexOf(photo) }))
    if (ok(answer, '0')) return
    toast(answer.flag || '照片未能删除，请重试', 'bottom')
    throw new RequestFailed('/exam/removePic', 200)
  }
  const list = photoList({
    slots,
    camera,
    gallery: false,
    mayAdd,
    notSent: () => alert('上传答案', '网络不稳定，请重新上传!'),
    to(all) {
      const destination = toRecord<Photo>({
        url: '/Image/upload',
        mime: 'image/jpeg',
        accepted: 'unrefused',
        owner: () => id,
        when: 'now',
        fields: photo => ({ type: 'exam_paper', id, index: indexOf(photo) }),
      })(all)
      // the server knows a photo by its slot, not by an id of its own
      const removed = (photo: Photo) =>
        entryOf(photo.file) ? takeBack(photo.file, () => removePic(photo)) : removePic(photo)
      return { ...destination, removed }
    },
  })

  /** What has gone up, and what an earlier opening of the paper has left on the phone. */
  async function restore() {
    const there = slots.flatMap((slot, at) => {
      const path = pics[at + 1]
      return path ? [{ slot, preview: onServer(path), source: 'server' as const }] : []
    })
    await list.showStored(there)
    for (const { file, fields } of waitingFor(id)) {
      const slot = slots[Number(fields.index) - 1]
      list.photos = list.photos.filter(photo => photo.slot !== slot)
      list.photos.push({ file, slot, source: 'camera', preview: await previewOf(file) })
    }
  }
  void restore()
  return list
}
