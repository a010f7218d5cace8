import { busy } from '@/core/feedback'
import { RequestFailed } from '@/core/http'
import { store } from '@/core/refusals'
import { type Stored } from '@/core/refusals'
import { type Telling, tell } from '@/kit/form/checks'

export interface Change extends Stored {
  /** Covers the screen meanwhile. */
  wait: string
  /** What is said when it was done; without it, nothing. */
  done?: string
  /** How the user is told. */
  tellBy?: Telling
}
/** Sends what a row's button does (deleting, withdrawing), says how it went, and returns whether it was done. */
export async function sendAndTell({ wait, done, tellBy = 'alert', ...request }: Change) {
  const isDone = await busy(wait, () => store(request, text => tell(text, tellBy)))
  if (isDone && done) tell(done, tellBy)
  return isDone
}

/**
 * For a button with `after: 'reload'`. Where the answer gets lost, the server may have done it all the same: the list is
 * loaded again, and shows how the record stands. Without a connection nothing went out, and the list, which could not be
 * loaded either, stays.
 */
export async function orShownAnew<T>(run: () => Promise<T>): Promise<T | true> {
  try {
    return await run()
  } catch (failure) {
    if (failure instanceof RequestFailed && !failure.unsent) return true
    throw failure
  }
}
