import { notice } from '@/core/feedback'
import { locals } from '@/core/locals'
import { getAppSetting } from '@/core/settings'
import { reactive } from 'vue'

declare module '@/core/locals' {
  interface StoredTexts {
    /** Full-size photos, or thumbnails. */
    yuansuolue_params: '1' | '2'
  }
}

const key = 'yuansuolue_params'

/** Full-size photos, or thumbnails of the compression that the server's setting names; the user's choice lasts. */
export function photoQuality() {
  const quality = reactive({ full: locals.get(key, '1') !== '2', rate: 100 as string | number, changeFblAction })
  async function changeFblAction() {
    quality.full = !quality.full
    locals.set(key, quality.full ? '1' : '2')
    const word = quality.full ? '原图' : '缩略图'
    void notice(`您现在选择上传的是${word}哦`, 1000, { word, tone: quality.full ? 'good' : 'bad' })
    await readRate()
  }
  async function readRate() {
    if (quality.full) {
      quality.rate = 100
      return
    }
    const setting = await getAppSetting('yuansuolue_flag')
    // the user may have gone back to full size meanwhile
    if (!quality.full && setting?.value && setting.remarks) quality.rate = setting.remarks
  }
  if (!quality.full) void readRate()
  return quality
}
