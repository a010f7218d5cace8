import { context } from '@/core/context'
import { back } from '@/core/screens'
import { type Drawing, drawing } from '@/kit/drawing/drawing'
import { files } from '@/plugins/files'
import { ref, shallowRef } from 'vue'

declare module '@/core/context' {
  interface Context {
    /** The drawing made last; whoever opened the page takes the drawn picture from its `export`. */
    wPaint?: Drawing
  }
}

/** Draws on the picture at the address `item`. */
export function wpaintCtrl({ item }: { item: string }) {
  const surface = shallowRef<Drawing>()
  const failed = ref(false)
  async function load() {
    try {
      surface.value = drawing(await createImageBitmap(await files.read(item)))
      context.wPaint = surface.value
    } catch {
      failed.value = true
    }
  }
  void load()
  return { surface, failed, finish: back }
}
