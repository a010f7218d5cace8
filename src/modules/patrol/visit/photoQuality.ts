import { notice } from '@/core/feedback'
import { locals } from '@/core/locals'
import { getAppSetting } from '@/core/settings'
import { computed, reactive, ref } from 'vue'

declare module '@/core/locals' {
  interface StoredTexts {
    /** Full-size photos, or thumbnails. */
    yuansuolue_params: '1' | '2'
    /** The compression that the server's setting has named last. */
    yuansuolue_rate: string
  }
}

const key = 'yuansuolue_params'

/** Full-size photos, or thumbnails of the compression that the server's setting names; the user's choice lasts. */
export function photoQuality() {
  /** On a weak signal photos are taken before the setting has come: the last one counts until then. */
  const thumbnailRate = ref(locals.get('yuansuolue_rate', '100'))
  const quality: { full: boolean; rate: string; changeFblAction(): Promise<void> } = reactive({
    full: locals.get(key, '1') !== '2',
    rate: computed((): string => (quality.full ? '100' : thumbnailRate.value)),
    changeFblAction,
  })
  async function changeFblAction() {
    quality.full = !quality.full
    locals.set(key, quality.full ? '1' : '2')
    const word = quality.full ? '原图' : '缩略图'
    void notice(`您现在选择上传的是${word}哦`, 1000, { word, tone: quality.full ? 'good' : 'bad' })
    await readRate()
  }
  async function readRate() {
    if (quality.full) return
    const setting = await getAppSetting('yuansuolue_flag')
    if (!setting?.value || !setting.remarks) return
    thumbnailRate.value = String(setting.remarks)
    locals.set('yuansuolue_rate', thumbnailRate.value)
  }
  if (!quality.full) void readRate()
  return quality
}
