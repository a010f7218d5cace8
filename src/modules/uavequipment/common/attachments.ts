import { ref } from 'vue'
import { context } from '@/core/context'
import { toast } from '@/core/feedback'
import { lastPart } from '@/core/downloads'
import { getAppSetting } from '@/core/settings'
import { commaList } from '@/domain/material/labels'
import { idIn, type UploadAnswer } from '@/core/upload'
import { onServer } from '@/kit/record/storedFiles'
import { documentList, photoList, type PhotoListOf, toMember } from '@/kit/photos'
import type { StoredPaper } from './assumed'

const camera = { quality: 100, targetWidth: 700, targetHeight: 900, saveToPhotoAlbum: true, correctOrientation: true }
/** The service answers an upload with a bare text. Anything else is a refusal. */
const path = (answer: UploadAnswer) => (typeof answer === 'object' ? undefined : idIn(answer))
/** The paths of the files that have arrived. */
const stored = (list: PhotoListOf) => list.photos.flatMap(photo => photo.path ?? [])

/** The photos of a form; the service answers each with "path,name". */
export function equipmentPhotos(operation: 'saveCkFile' | 'saveYJFile' | 'uploadPicFile' = 'saveCkFile') {
  const photos = photoList({
    camera,
    gallery: false,
    to: toMember({
      url: `/uavMaterialApp/${operation}`,
      mime: 'image/png',
      fields: () => ({ userId: context.user.id }),
      path,
    }),
    caption: (at): string => photos.photos[at].path?.split(',')[1] ?? '',
    taken: () => toast('上传成功', 'bottom'),
    notSent: '上传文件',
  })
  return photos
}
/** The documents of a form. The files are the user's own, and are never deleted. */
export function equipmentDocuments() {
  const documents = documentList({
    name: '文件',
    to: toMember({
      url: '/uavMaterialApp/dataCenterUpload',
      mime: 'image/jpeg',
      fields: () => ({ userId: context.user.id, type: 'fileupload' }),
      path,
    }),
    caption: (at): string => lastPart(documents.photos[at].path ?? ''),
    taken: () => toast('上传成功!', 'bottom'),
    notSent: () => toast('失败文件上传!', 'bottom'),
  })
  return documents
}
/** The documents' paths as a record carries them: each is followed by a comma. */
export const documentsOf = (list: PhotoListOf) => commaList(stored(list))
/** The same for photos, whose stored text is "path,name". */
export const pathsOf = (list: PhotoListOf) => commaList(stored(list).map(path => path.split(',')[0]))
export const namesOf = (list: PhotoListOf) => commaList(stored(list).map(path => path.split(',')[1] ?? ''))

/** The address under which stored attachments lie; empty until the server has said it, or where it does not. */
export function attachmentBase() {
  const base = ref('')
  async function load() {
    const setting = await getAppSetting('platform_uavdate_url')
    base.value = setting?.value ?? ''
  }
  void load().catch(() => {})
  return base
}
/** The full address of a stored file; the service gives the base in one of several places, or not at all. */
export function storedAddress(path = '', base = '') {
  if (!path || !base || /^https?:/.test(path)) return onServer(path)
  return `${base.replace(/\/$/, '')}/${path.replace(/^\//, '')}`
}
export function fileOf(paper: StoredPaper) {
  const path = (typeof paper === 'string' ? paper : paper.filePath) ?? ''
  return { name: (typeof paper === 'object' && paper.fileName) || lastPart(path), path }
}
