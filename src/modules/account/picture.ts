import { context, isProvincial, type User } from '@/core/context'
import { alert, busy, choose } from '@/core/feedback'
import { upload, whyNotSent } from '@/core/upload'
import { pickPicture, takePicture } from '@/plugins/camera'
import { keepUser } from './change'

declare module '@/core/context' {
  interface User {
    /** The profile picture as it is shown. */
    pic?: string
  }
}

/** The address of a user's profile picture. */
export function pictureOf({ photo, avatar }: User) {
  if (isProvincial() && avatar) return avatar
  return photo ? context.serverStaticUrl + photo : 'img/photo.jpg'
}

/** Asks for a picture, from the camera with these options or from the gallery; nothing when the user gave up. */
export async function choosePicture(camera: Parameters<typeof takePicture>[0], failed: () => unknown) {
  const way = await choose('图片选择', [{ text: '相机' }, { text: '图库' }])
  if (way === undefined) return
  if (way === 0) return takePicture(camera)
  try {
    return await pickPicture()
  } catch {
    await failed()
    return
  }
}

const portrait = {
  targetWidth: 300,
  targetHeight: 300,
  quality: 80,
  shuiying: '0', // no watermark
  allowEdit: true,
  saveToPhotoAlbum: true,
  correctOrientation: true,
}
/** Replaces the user's profile picture. In a province "我的信息" sends it to `/avatar`. */
export async function changePicture(url: '/image/upload' | '/avatar') {
  const failed = (failure?: unknown) => alert('上传头像', whyNotSent(failure) ?? '网络不稳定，请重新上传!')
  const file = await choosePicture(portrait, failed)
  if (!file) return
  try {
    const fields = { type: 'sctx', empCode: context.user.empCode }
    const path = await busy('加载中...', () => upload({ url, file, fields, accepted: 'id' }))
    if (typeof path !== 'string') return await failed()
    const pic = context.serverStaticUrl + path
    // the province's `avatar`, a full address, is shown before `photo`: it has to change too
    Object.assign(context.user, { photo: path, pic, ...(context.user.avatar && { avatar: pic }) })
    keepUser()
  } catch (failure) {
    await failed(failure)
  }
}
