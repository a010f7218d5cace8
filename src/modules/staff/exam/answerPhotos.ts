import { alert, loading, toast } from '@/core/feedback'
import { ok, RequestFailed } from '@/core/http'
import { entryOf, sendWaiting, takeBack, waitingFor } from '@/core/outbox'
import { type Photo, photoList, type PhotoListOf, toRecord } from '@/kit/photos'
import { onServer } from '@/kit/record/storedFiles'
import { previewOf } from '@/plugins/files'
import { examHttp, type PaperQuestion } from './requests'

const slots = ['照片1', '照片2', '照片3']
/** The server counts the slots from 1. */
const slotNumber = ({ slot = '' }: Photo) => slots.indexOf(slot) + 1
const camera = { quality: 100, targetWidth: 600, targetHeight: 800, saveToPhotoAlbum: true, correctOrientation: true }

/** Up to three photos that answer a question, in place of words or beside them. */
export function answerPhotos({ id, pics = {} }: PaperQuestion, mayAdd: () => boolean) {
  const askRemoval = (photo: Photo) => loading(() => examHttp('post', 'removePic', { id, index: slotNumber(photo) }))
  async function removePic(photo: Photo) {
    const answer = await askRemoval(photo)
    if (ok(answer, '0')) return
    toast(answer.flag || '照片未能删除，请重试', 'bottom')
    throw new RequestFailed('/exam/removePic', 200)
  }
  const list: PhotoListOf = photoList({
    slots,
    camera,
    gallery: false,
    mayAdd,
    notSent: '上传答案',
    to(all) {
      const destination = toRecord<Photo>({
        url: '/Image/upload',
        mime: 'image/jpeg',
        accepted: 'unrefused', // no status is known to mean success
        owner: () => id,
        when: 'now',
        fields: photo => ({ type: 'exam_paper', id, index: slotNumber(photo) }),
      })(all)
      async function removed(photo: Photo) {
        // the server tells photos apart by their slots alone: one that is still on its way could replace the next photo
        // of its slot, so it has to arrive first
        if (entryOf(photo.file)?.state === 'sending') await loading(() => sendWaiting(id))
        const entry = entryOf(photo.file)
        if (!entry) return removePic(photo)
        // the answer got lost: the server may have the photo all the same
        if (entry.unsure) await askRemoval(photo)
        await takeBack(photo.file)
      }
      async function added(photo: Photo) {
        if (mayAdd()) return destination.added(photo)
        // the time ended while the camera was open: the server takes no more photos, and this one would wait for ever
        list.photos = list.photos.filter(({ file }) => file !== photo.file)
        await destination.dropped(photo)
        void alert('上传答案', '考试时间已到，这张照片没有提交')
        return true
      }
      return { ...destination, added, removed }
    },
  })

  /** Shows the photos that the server has, and those that still wait on the phone. */
  async function restore() {
    const stored = slots.flatMap((slot, index) => {
      const path = pics[index + 1]
      return path ? [{ slot, preview: onServer(path), source: 'server' as const }] : []
    })
    await list.showStored(stored)
    for (const { file, fields } of waitingFor(id)) {
      const slot = slots[Number(fields.index) - 1]
      list.photos = list.photos.filter(photo => photo.slot !== slot)
      list.photos.push({ file, slot, source: 'camera', preview: await previewOf(file) })
    }
  }
  void restore()
  return list
}
