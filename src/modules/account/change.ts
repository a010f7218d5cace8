import { context } from '@/core/context'
import { locals } from '@/core/locals'

/** Shows a change at once, and takes it back when it could not be saved. */
export async function change<R extends object, K extends keyof R>(
  record: R,
  key: K,
  value: R[K],
  save: () => Promise<unknown>,
) {
  const before = record[key]
  record[key] = value
  try {
    await save()
  } catch (failure) {
    record[key] = before
    throw failure
  }
}

/** Keeps what has changed in the user's record for the next start. */
export const keepUser = () => locals.setObject('user', context.user)
