import { onScopeDispose, ref, shallowReactive, watch } from 'vue'
import { account } from '@/core/context'
import { getNowDate } from '@/core/dates'
import { showToastTop } from '@/core/feedback'
import { locals } from '@/core/locals'
import { utils } from '@/core/position'
import { type Attempt, memoryOfToday } from '@/kit/draft/attempts'
import type { Loading } from '@/kit/load/loadOnce'
import { files } from '@/plugins/files'

declare module '@/core/locals' {
  interface Stored {
    /** What was entered on a paper, under the account and the paper's name. */
    [key: `paper_${string}`]: {
      /** As JSON; in place of each picture stands the address of its file. */
      text: string
      pictures: string[]
    }
  }
}

/** Finds the pictures inside a text of JSON. */
const picturePattern = /data:image[^"]+/g
const removeFiles = (addresses: readonly string[]) =>
  Promise.all(addresses.map(address => files.remove(address).catch(() => {})))

/**
 * Where `saving` remembers the saves of a new paper that got no answer. They are forgotten when the day ends, but a
 * paper that comes back on a later day is still the one that was sent: it keeps its `attempts`, and brings them back.
 */
export function memoryOfPaper(name: string) {
  const memory = shallowReactive(memoryOfToday(name))
  return Object.assign(memory, {
    bringBack(kept: Attempt[] = []) {
      const earlier = kept.filter(({ day }) => day !== getNowDate())
      if (earlier.length) memory.attempts = [...earlier, ...memory.attempts]
    },
  })
}

interface Kept<T> {
  /** The paper's own name on the phone. */
  name: string
  /** What is entered counts from the moment at which the paper is there. */
  state: Loading
  /** What has been entered; nothing while that is so little that nobody would miss it. */
  now: () => T | undefined
  /** Enters once more what stood there when the app ended. */
  takeUp: (before: T) => void
}
/**
 * Keeps what a crew signs and enters on a paper until the paper is saved or left: if the phone ends the app meanwhile,
 * nobody has to sign again. The signatures are kept as files, because they would fill the phone's store.
 */
export function keepUntilLeft<T>({ name, state, now, takeUp }: Kept<T>) {
  const owner = account()
  const key = `paper_${owner}_${name}` as const
  const textNow = () => JSON.stringify(now() ?? null)
  /** The text of the paper as it was opened. */
  let untouched = ''
  /** The file of each picture that is on the phone, by the picture. */
  const addresses = new Map<string, string>()
  const removePictures = () => removeFiles([...addresses.values()])
  let isLeft = false

  async function read(): Promise<T | undefined> {
    const kept = locals.getObject(key)
    let text = kept.text
    if (!text) return undefined
    for (const address of kept.pictures ?? []) {
      // a signature whose file cannot be read comes back empty, and has to be given again
      const image = await files.read(address).then(
        file => new Response(file).text(),
        () => '',
      )
      if (image) addresses.set(image, address)
      text = text.replaceAll(address, () => image)
    }
    return JSON.parse(text)
  }

  let latest = ''
  let written = Promise.resolve()
  async function write(text: string) {
    // a later text waits to be written, or none is needed any more
    if (text !== latest || isLeft) return
    const images = text === untouched ? [] : [...new Set(text.match(picturePattern))]
    for (const image of images) {
      if (addresses.has(image)) continue
      addresses.set(image, await files.save(`signatures/${utils.getUUID()}.txt`, new Blob([image])))
    }
    // the user has left the paper while its pictures were written: they go. If his session has ended, all is kept
    if (isLeft && account() === owner) {
      await removePictures()
      return
    }
    const addressOf = (image: string) => addresses.get(image)!
    if (text === untouched) locals.remove(key)
    else locals.setObject(key, { text: text.replace(picturePattern, addressOf), pictures: images.map(addressOf) })
    const unused = [...addresses].filter(([image]) => !images.includes(image))
    for (const [image] of unused) addresses.delete(image)
    await removeFiles(unused.map(([, address]) => address))
  }

  const isOpen = ref(false)
  async function begin() {
    untouched = textNow()
    const before = await read()
    if (isLeft) return
    const textBefore = textNow()
    if (before) takeUp(before)
    if (textNow() !== textBefore) showToastTop('已恢复上次未提交的内容')
    isOpen.value = true
  }
  watch(
    () => state.ready,
    () => void begin(),
    { flush: 'sync', once: true },
  )
  watch(
    () => isOpen.value && textNow(),
    text => {
      if (!text) return
      latest = text
      // a full phone keeps nothing: what was entered is then there as long as the paper is open
      written = written.then(() => write(text)).catch(failure => console.warn('not kept', name, failure))
    },
  )
  onScopeDispose(() => {
    isLeft = true
    // kept: what lies there for a paper that could not be loaded, and what was entered when the session ended
    if (!isOpen.value || account() !== owner) return
    locals.remove(key)
    void removePictures()
  }, true)
}
