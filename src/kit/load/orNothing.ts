import { RequestFailed } from '@/core/requestFailed'

/** For an answer that a screen can do without: a request that fails brings nothing. */
export const orNothing = <T>(request: Promise<T>) =>
  request.catch(failure => {
    if (!(failure instanceof RequestFailed)) throw failure
    return undefined
  })
