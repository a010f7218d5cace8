import { shallowReactive } from 'vue'
import { context } from '@/core/context'
import { busy, toast } from '@/core/feedback'
import { ok } from '@/core/http'
import { asList } from '@/core/locals'
import { passes } from '@/kit/form'
import { type Photo, photoList, type PhotoListOf, smallGallery, type To, toMember } from '@/kit/photos'
import { type ControlRecord, type EnteredRecord, post, type RecordPhoto } from './requests'

/**
 * The photos of one group: the server's, with those that the user has added, and without those that he has taken off.
 */
export function photosIn({ workAttachmentPhotos, addedPhotos, removedPhotos }: EnteredRecord, code: string) {
  const stored = asList(workAttachmentPhotos?.[code])
  const added = asList(addedPhotos?.[code]).filter(({ id }) => !stored.some(photo => photo.id === id))
  return [...stored, ...added].filter(
    ({ id, photoPath }) => !removedPhotos?.some(one => one === id || one === photoPath),
  )
}
/** The record as it is sent, with its photos as the form shows them. */
export function withPhotos(entered: EnteredRecord): ControlRecord {
  const { addedPhotos, removedPhotos: _, ...record } = entered
  if (!record.workAttachmentPhotos && !addedPhotos) return record
  const groups = Object.keys({ ...record.workAttachmentPhotos, ...addedPhotos })
  return { ...record, workAttachmentPhotos: Object.fromEntries(groups.map(code => [code, photosIn(entered, code)])) }
}

interface Filing {
  /** What the photos are filed under: the sheet, the record, and the code of its kind. */
  under(): { rwdId?: string; aqId?: string; photoCode?: string }
  /** Whether the record gets its id before it is saved, and what fetches that where it is still missing. */
  hasOwnId(): boolean
  takeId(): Promise<boolean>
  /** The photos that the server has of the record; nothing where it refuses to say. */
  stored(): Promise<RecordPhoto[] | undefined>
  /** Called when the photo belongs to the record, in that group. */
  filed(group: string, photo: RecordPhoto): void
  /** Called with the path of one that the user has deleted: its filing may have got no answer. */
  takenOff(path: string): void
}

/**
 * The photos of a control record that are on their way. Each is uploaded, and then filed under the record by a second
 * request; until both have succeeded it stays here, and can be sent again.
 */
export function recordPhotos({ under, hasOwnId, takeId, stored, filed, takenOff }: Filing) {
  const filing = shallowReactive(new Map<Photo, Promise<boolean>>())
  async function savePhotoData(photo: Photo) {
    const params = { ...under(), photoType: photo.group, photoPath: photo.path, 'createBy.id': context.user.id }
    const answer = await post<RecordPhoto>('savePhotoData', params)
    return ok(answer, '0') ? answer.t : undefined
  }
  /** Files a photo, unless the record has it already: the answer to an earlier request can have got lost. */
  async function fileOnce(photo: Photo) {
    const photos = await stored()
    if (!photos) return undefined
    return photos.find(({ photoPath }) => photoPath === photo.path) ?? savePhotoData(photo)
  }
  async function file(photo: Photo, work: typeof savePhotoData) {
    // covers the screen: a user who left the form now would find the photo in the draft again, and file it twice
    const row = await busy('正在上传,请稍候...', () => work(photo).catch(() => undefined))
    if (!row) return false
    if (list.photos.includes(photo)) filed(photo.group!, row)
    await list.drop(photo)
    toast('上传成功', 'bottom')
    return true
  }

  const to: To<Photo> = all => {
    const fields = () => ({ type: 'common', dirFile: 'work' })
    // `set` has nothing to enter: the photo joins the record only when it is filed there
    const upload = toMember<Photo>({ url: '/JxImage/upload', fields, set() {} })(all)
    async function uploadAndFile(photo: Photo) {
      if (!(await takeId().catch(() => false))) return false
      if (photo.path) return file(photo, fileOnce)
      if (!(await upload.added(photo))) return false
      // the form was closed before the photo had arrived: the draft keeps it
      if (!photo.path) return true
      return file(photo, savePhotoData)
    }
    function added(photo: Photo) {
      const underway = filing.get(photo) ?? uploadAndFile(photo).finally(() => filing.delete(photo))
      filing.set(photo, underway)
      return underway
    }
    return {
      ...upload,
      added,
      async removed(photo) {
        if (photo.path && !filing.has(photo)) takenOff(photo.path)
        await upload.removed(photo)
      },
      state: photo => (filing.has(photo) ? 'sending' : 'failed'),
      async send() {
        for (const photo of all()) if (!(await added(photo))) break
        return all().length
      },
      why: network => (all().some(photo => photo.path) ? '照片未能存入记录，请重新上传!' : upload.why(network)),
    }
  }
  const list: PhotoListOf = photoList({
    to,
    camera: { quality: 100, targetWidth: 700, targetHeight: 900, saveToPhotoAlbum: true, correctOrientation: true },
    gallery: smallGallery,
    mayAdd: () => passes([[!under().aqId && !hasOwnId(), '请先保存后上传照片']], 'bottom'),
    notSent: '上传图片',
  })
  return list
}
