import { ref } from 'vue'
import { once, showToastTop } from '@/core/feedback'
import { type Answers, back } from '@/core/screens'

/**
 * What a signature screen is opened with; `SignScreen.vue` is its page, so a further one is a row of a table. It
 * answers the stored path, or without `store` the picture itself as a PNG data URL.
 */
export interface Signing extends Answers<string> {
  title: string
  /** What is signed, said above the pad. */
  caption?: string
  /** What is said when nothing is drawn: a toast of these words, or something of the caller's own. */
  empty?: string | (() => unknown)
  /** Sends the picture and answers its path. When it answers nothing, it has said why, and the drawing stays. */
  store?(dataUrl: string): Promise<string | undefined>
}

export function signing({ empty = '请先签名', store = async dataUrl => dataUrl, answer = back }: Signing) {
  const image = ref('')
  const save = once(async () => {
    if (!image.value) return void (typeof empty === 'string' ? showToastTop(empty) : empty())
    const signed = await store(image.value)
    if (signed !== undefined) answer(signed)
  })
  return { image, save }
}
