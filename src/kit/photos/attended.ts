import type { Params, Request } from '@/core/http'
import { listedFile, stopsAll, upload, type Upload, type UploadAnswer, whyNotSent } from '@/core/upload'
import { onScopeDispose, shallowReactive } from 'vue'
import { type Attachment, deleteFiles, isFresh } from './attachment'

/** Where a file goes, and what goes with it. */
export interface Target<T> extends Pick<Upload, 'url' | 'server' | 'mime' | 'accepted'> {
  /** `place` is the file's place in its list, from 0. */
  fields: (attachment: T, place: number) => Params
}
export interface Sending {
  /** Told about each file before it is sent. */
  step?: (number: number, total: number) => void
  signal?: AbortSignal
}

/**
 * Uploads that need their form open, as it is the form that takes the answer: `took` says what a file becomes by it.
 * `listed` is a request whose answer names the files that the record has.
 */
export function attended<T extends Attachment>(
  list: () => T[],
  { fields, accepted = 'id', listed, ...where }: Target<T> & { listed?: Request },
  took: (answer: UploadAnswer) => Partial<Attachment>,
) {
  const underway = shallowReactive(new Map<T, Promise<boolean>>())
  const failures = shallowReactive(new Map<T, unknown>())
  let isOpen = true
  onScopeDispose(() => (isOpen = false), true)

  async function answerFor(attachment: T, signal?: AbortSignal) {
    const { file, unsure } = attachment
    const stored = unsure && listed ? await storedFile(listed, file) : undefined
    if (listed) attachment.unsure = true
    const place = list().indexOf(attachment)
    if (stored) return stored
    return upload<UploadAnswer>({ ...where, accepted, signal, file, fields: fields(attachment, place) })
  }
  /** False when it did not go up, and there is still a form that can say so. */
  async function transfer(attachment: T, signal?: AbortSignal) {
    failures.delete(attachment)
    try {
      const answer = await answerFor(attachment, signal)
      // with the form closed nobody writes the answer down: the file stays for the draft that names it
      if (!isOpen || !list().includes(attachment)) return true
      Object.assign(attachment, took(answer), { sent: true })
      await deleteFiles(attachment)
      return true
    } catch (failure) {
      if (!isOpen) return true
      failures.set(attachment, failure)
      return false
    }
  }
  function added(attachment: T, signal?: AbortSignal) {
    const sending = underway.get(attachment) ?? transfer(attachment, signal).finally(() => underway.delete(attachment))
    underway.set(attachment, sending)
    return sending
  }
  function state(attachment: T) {
    if (underway.has(attachment)) return 'sending'
    return failures.has(attachment) ? 'failed' : undefined
  }
  const fresh = () => list().filter(isFresh)
  return {
    added,
    state,
    /** One after the other, and no further than the first that fails. */
    async send({ step, signal }: Sending = {}) {
      const due = fresh()
      for (const [index, attachment] of due.entries()) {
        if (!fresh().includes(attachment)) continue
        step?.(index + 1, due.length)
        if (!(await added(attachment, signal))) break
      }
      return fresh().length
    },
    why(network = '网络不稳定，请重新上传!') {
      const reasons = fresh().map(attachment => whyNotSent(failures.get(attachment)))
      return reasons.find(Boolean) ?? network
    },
  }
}
/** What the server has of a file whose answer got lost. Where it cannot say, twice is better than never. */
async function storedFile(listed: Request, file: string) {
  try {
    return await listedFile(listed, file)
  } catch (failure) {
    if (stopsAll(failure)) throw failure
  }
}
