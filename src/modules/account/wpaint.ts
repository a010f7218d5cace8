import { confirm } from '@/core/feedback'
import { type Answers, back, beforeLeaving } from '@/core/screens'
import { type Drawing, drawing } from '@/kit/drawing/drawing'
import { files } from '@/plugins/files'
import { ref, shallowRef } from 'vue'

export interface PaintParams extends Answers<Blob> {
  /** The picture's address. */
  item: string
}

/** Lets the user draw on a picture, and hands the drawn one back to the screen that has asked. */
export function wpaintCtrl({ item, answer }: PaintParams) {
  const surface = shallowRef<Drawing>()
  const failed = ref(false)
  async function load() {
    try {
      surface.value = drawing(await createImageBitmap(await files.read(item)))
    } catch {
      failed.value = true
    }
  }
  void load()
  beforeLeaving(() => {
    if (!surface.value?.marks.length) return true
    return confirm('提示', '标注还没有保存，确定离开吗？', { ok: '离开', cancel: '继续标注' })
  })
  async function finish() {
    if (answer && surface.value) answer(await surface.value.export())
    else back()
  }
  return { surface, failed, finish }
}
