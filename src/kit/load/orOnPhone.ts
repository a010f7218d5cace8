import { RequestFailed, withoutTelling } from '@/core/http'

const isNothing = (found: unknown) => found === undefined || (Array.isArray(found) && !found.length)
/**
 * What a server offers to choose from; without signal, what the phone knows of it: a form has to be filled in there too.
 * Where the phone knows nothing either, the request has failed as ever.
 */
export async function orOnPhone<T>(ask: () => Promise<T>, known: () => Promise<T | undefined>): Promise<T> {
  const failures: (() => unknown)[] = []
  let found: T | undefined
  try {
    return await withoutTelling(ask, { failures })
  } catch (failure) {
    if (failure instanceof RequestFailed && failure.status < 0) found = await known()
    if (isNothing(found)) throw failure
    return found!
  } finally {
    if (isNothing(found)) failures.at(-1)?.()
  }
}
