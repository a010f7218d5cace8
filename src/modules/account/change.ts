import { context } from '@/core/context'
import { showToastTop } from '@/core/feedback'
import { store, type Stored } from '@/core/refusals'
import { locals } from '@/core/locals'

/** Shows a change at once, and takes it back when it could not be saved. */
export async function change<R extends object, K extends keyof R>(record: R, key: K, value: R[K], save: Stored) {
  const before = record[key]
  record[key] = value
  let saved = false
  try {
    saved = await store(save, refusal => showToastTop(`设置未保存：${refusal}`))
  } finally {
    if (!saved) record[key] = before
  }
}

/** Keeps what has changed in the user's record for the next start. */
export const keepUser = () => locals.setObject('user', context.user)
