import { context } from '@/core/context'
import { busy } from '@/core/feedback'
import { type Photo, photoList, type PhotoListOf, smallGallery, toMember } from '@/kit/photos'
import { wirePath } from './requests'

/**
 * Holds a block's photo only while it is on its way: one that has arrived is handed over by its path, so the block
 * keeps its previous photo until then.
 */
export function wirePhotos({ taken, arrived }: { taken(): void; arrived(path: string): void }) {
  const { quality, targetWidth, targetHeight } = context.photo.options
  const upload = toMember<Photo>({
    url: '/JxImage/upload',
    fields: () => ({ type: 'common', dirFile: 'jdxImg' }),
    set([photo]) {
      if (!photo) return
      arrived(wirePath(photo.path))
      list.clear()
    },
  })
  const list: PhotoListOf = photoList({
    camera: { quality, targetWidth, targetHeight, saveToPhotoAlbum: true, correctOrientation: true },
    gallery: smallGallery,
    single: true,
    to(all) {
      const destination = upload(all)
      function added(photo: Photo) {
        taken()
        return busy('正在上传数据，请稍等...', () => destination.added(photo))
      }
      return { ...destination, added }
    },
    notSent: '图片上传',
  })
  return list
}
