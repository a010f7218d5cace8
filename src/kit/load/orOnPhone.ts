import { RequestFailed, withoutTelling } from '@/core/http'

/**
 * What a server offers to choose from; without signal, what the phone holds of it: a form has to be filled in there too.
 * Where the phone has nothing either, the request has failed as ever.
 */
export async function orOnPhone<T extends unknown[] | undefined>(ask: () => Promise<T>, held: () => Promise<T>) {
  const failures: (() => unknown)[] = []
  let rows: T | undefined
  try {
    return await withoutTelling(ask, { failures })
  } catch (failure) {
    if (failure instanceof RequestFailed && failure.status < 0) rows = await held()
    if (!rows?.length) throw failure
    return rows
  } finally {
    if (!rows?.length) failures.at(-1)?.()
  }
}
