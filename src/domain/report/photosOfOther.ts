import { confirm } from '@/core/feedback'
import type { PhotoListOf } from '@/kit/photos'

interface Place {
  id?: string
}
/**
 * The camera writes the chosen tower on each photo. Who corrects the tower afterwards would send evidence that names another
 * one: he can take it anew.
 */
export async function offerNewPhotos(
  before: Place | undefined,
  now: Place,
  list: Pick<PhotoListOf, 'photos' | 'mustStay' | 'drop'>,
) {
  const taken = list.photos.filter(({ source }) => source === 'camera')
  if (!before || before.id === now.id || !taken.length) return
  const text = '已拍照片的水印上是拍摄时所选的杆塔，请核对。'
  if (!(await confirm('更换杆塔', text, { ok: '删除重拍', cancel: '保留照片', grave: true }))) return
  for (const photo of taken) if (!list.mustStay(photo)) await list.drop(photo)
}
