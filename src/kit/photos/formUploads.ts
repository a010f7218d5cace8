import type { Params, Request, RequestFailed } from '@/core/http'
import { type Accepted, isLost, storedBefore, upload, type Upload, type UploadAnswer, whyNotSent } from '@/core/upload'
import { onScopeDispose, shallowReactive } from 'vue'
import { type Attachment, deleteFiles, isFresh } from './attachment'

/** Where a file goes, and what goes with it. */
export interface Target<T> extends Pick<Upload, 'url' | 'server' | 'mime'> {
  /** What the answer to an accepted file looks like. Without this it has to hold the new file's id. */
  accepted?: Accepted
  /** `place` is the file's place in its list, from 0. */
  fields: (attachment: T, place: number) => Params
}
export interface Sending {
  /** Told about each file before it is sent. */
  step?: (number: number, total: number) => void
  signal?: AbortSignal
}

/**
 * Sends the files of a form without the outbox, while the form is open. `took` returns what a file gets from the
 * server's answer, its id or its path. `listed` is a request whose answer names the files that the record has.
 */
export function formUploads<T extends Attachment>(
  list: () => T[],
  { fields, accepted = 'id', listed, ...where }: Target<T> & { listed?: Request },
  took: (answer: UploadAnswer) => Partial<Attachment>,
) {
  const underway = shallowReactive(new Map<T, Promise<boolean>>())
  const failures = shallowReactive(new Map<T, unknown>())
  let isOpen = true
  onScopeDispose(() => (isOpen = false), true)

  /** The server's answer to a file. One that has arrived, though its answer got lost, is not sent again. */
  async function answerFor(attachment: T, signal?: AbortSignal) {
    const { file, unsure, sentAt } = attachment
    const stored = unsure && listed ? await storedBefore(listed, file, sentAt) : undefined
    if (stored) return stored
    // from here on the server may have it
    if (listed) Object.assign(attachment, { unsure: true, sentAt: Date.now() })
    const place = list().indexOf(attachment)
    const sent = { ...where, accepted, signal, file, fields: fields(attachment, place) }
    return upload<UploadAnswer>(sent).catch(failure => {
      // nothing of it is on its way
      if (!isLost(failure) || (failure as RequestFailed).unsent) attachment.sentAt = undefined
      throw failure
    })
  }
  /**
   * False when the file did not go up, and the form has to say so. A form that has been closed says nothing any more.
   */
  async function transfer(attachment: T, signal?: AbortSignal) {
    failures.delete(attachment)
    try {
      const answer = await answerFor(attachment, signal)
      // the form was closed, or has let go of the file: it stays on the phone, as a draft may name it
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
  function sendOne(attachment: T, signal?: AbortSignal) {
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
    added: sendOne,
    state,
    /**
     * Sends one after the other, up to the first that fails, while the form is open; returns how many are still to be sent.
     */
    async send({ step, signal }: Sending = {}) {
      const due = fresh()
      for (const [index, attachment] of due.entries()) {
        if (!fresh().includes(attachment)) continue
        step?.(index + 1, due.length)
        if (!(await sendOne(attachment, signal)) || !isOpen) break
      }
      return fresh().length
    },
    why(network = '网络不稳定，请重新上传!') {
      const reasons = fresh().map(attachment => whyNotSent(failures.get(attachment)))
      return reasons.find(Boolean) ?? network
    },
  }
}
