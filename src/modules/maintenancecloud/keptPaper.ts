import { onScopeDispose, ref, watch } from 'vue'
import { account } from '@/core/context'
import { showToastTop } from '@/core/feedback'
import { locals } from '@/core/locals'
import { utils } from '@/core/position'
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

/** A picture inside a text of JSON. */
const picture = /data:image[^"]+/g
const remove = (addresses: readonly string[] = []) =>
  Promise.all(addresses.map(address => files.remove(address).catch(() => {})))

interface Kept<T> {
  /** The paper's own name on the phone. */
  name: string
  /** What is entered counts from the moment at which the paper is there. */
  state: Loading
  now: () => T
  /** Enters once more what stood there when the app ended. */
  takeUp: (before: T) => void
}
/**
 * Keeps what a crew signs and enters on a paper until the paper is saved or left: where the phone ends the app meanwhile,
 * nobody has to sign again. The signatures are files, as they would fill the phone's store.
 */
export function keepUntilLeft<T>({ name, state, now, takeUp }: Kept<T>) {
  const owner = account()
  const key = `paper_${owner}_${name}` as const
  const text = () => JSON.stringify(now())
  let untouched = ''
  /** The address of each picture that is on the phone. */
  const addresses = new Map<string, string>()
  let isLeft = false

  async function read(): Promise<T | undefined> {
    const kept = locals.getObject(key)
    let whole = kept.text
    if (!whole) return undefined
    for (const address of kept.pictures ?? []) {
      // one that cannot be read is signed again
      const image = await files.read(address).then(
        file => new Response(file).text(),
        () => '',
      )
      if (image) addresses.set(image, address)
      whole = whole.replaceAll(address, () => image)
    }
    return JSON.parse(whole)
  }

  let latest = ''
  let written = Promise.resolve()
  async function write(entered: string) {
    if (entered !== latest || isLeft) return
    const images = entered === untouched ? [] : [...new Set(entered.match(picture))]
    for (const image of images) {
      if (addresses.has(image)) continue
      addresses.set(image, await files.save(`signatures/${utils.getUUID()}.txt`, new Blob([image])))
    }
    if (isLeft) return void remove([...addresses.values()])
    const pictures = images.map(image => addresses.get(image)!)
    if (entered === untouched) locals.remove(key)
    else locals.setObject(key, { text: entered.replace(picture, image => addresses.get(image)!), pictures })
    const gone = [...addresses].filter(([image]) => !images.includes(image))
    for (const [image] of gone) addresses.delete(image)
    await remove(gone.map(([, address]) => address))
  }

  const isOpen = ref(false)
  async function begin() {
    untouched = text()
    const before = await read()
    if (isLeft) return
    const fresh = text()
    if (before) takeUp(before)
    if (text() !== fresh) showToastTop('已恢复上次未提交的内容')
    isOpen.value = true
  }
  watch(
    () => state.ready,
    () => void begin(),
    { flush: 'sync', once: true },
  )
  watch(
    () => isOpen.value && text(),
    entered => {
      if (!entered) return
      latest = entered
      // on a full phone it is there as long as the paper is open
      written = written.then(() => write(entered)).catch(failure => console.warn('not kept', name, failure))
    },
  )
  onScopeDispose(() => {
    isLeft = true
    // a paper that could not be loaded still has what was entered on it, and so has one that a session's end has closed
    if (!isOpen.value || account() !== owner) return
    locals.remove(key)
    void remove([...addresses.values()])
  }, true)
}
