import { type MaybeRef, toRef } from 'vue'
import { once, showToastTop } from '@/core/feedback'
import { type Answers, back } from '@/core/screens'
import type { Whose } from './whose'

/**
 * What a signature screen is opened with. It answers the stored path, or without `store` the picture itself as a PNG
 * data URL:
 *
 *     cardSign: screen(() => import('@/kit/signature/SignScreen.vue'), { turned: true }), // in `screens.ts`
 *     const image = await ask('cardSign', { title: '工作负责人签名', whose: { id, name } })
 *
 * A signature inside a form is a `SignSlot.vue`, which shows it and asks for it.
 */
export interface Signing extends Answers<string> {
  title: string
  whose: Whose
  /** The record has this signature already: whoever signs anew is asked first. */
  replaces?: boolean
  /** What is signed, said above the pad. */
  caption?: string
  /** What is said when nothing is drawn: a toast of these words, or something of the caller's own. */
  empty?: string | (() => unknown)
  /** The user writes along the phone's long side, and the picture is turned upright afterwards. */
  turned?: boolean
  /** Called when the user clears the pad: some screens then take back an earlier signature. */
  cleared?(): void
  /** Sends the picture and returns its path. When it returns nothing, it has seen to what follows. */
  store?(dataUrl: string): Promise<string | undefined>
  /** Replaces the way back. */
  leave?(): unknown
  /** What is drawn: from an earlier try, or a ref, where others sign on the same pad in turn and it is wiped for each. */
  image?: MaybeRef<string>
}

/** A picture turned clockwise by a quarter: its left edge becomes the top. */
async function turn(dataUrl: string) {
  const picture = Object.assign(new Image(), { src: dataUrl })
  await picture.decode()
  const canvas = Object.assign(document.createElement('canvas'), { width: picture.height, height: picture.width })
  const pen = canvas.getContext('2d')!
  pen.setTransform(0, 1, -1, 0, canvas.width, 0)
  pen.drawImage(picture, 0, 0)
  return canvas.toDataURL('image/png')
}

export function signing(how: Omit<Signing, 'title' | 'whose' | 'replaces' | 'caption' | 'leave'>) {
  const { empty = '请先签名', turned, store = async dataUrl => dataUrl, answer = back } = how
  const image = toRef(how.image ?? '')
  const save = once(async () => {
    if (!image.value) {
      if (typeof empty === 'string') showToastTop(empty)
      else empty()
      return
    }
    const signed = await store(turned ? await turn(image.value) : image.value)
    if (signed !== undefined) answer(signed)
  })
  return { image, save }
}
