import { busy } from '@/core/feedback'
import { type Answer, http, ok, type Request, RequestFailed } from '@/core/http'
import { refusedInWords } from '@/core/refusals'
import { type Telling, tell } from '@/kit/form/checks'

export interface Change extends Request {
  /** Covers the screen meanwhile. */
  wait: string
  /** The status that means success; null where none is known, and only a refusal in words counts. */
  success: string | null
  /** What is said when it was done; without it, nothing. */
  done?: string
  /** What is said when it was not, in place of the server's words. */
  refused?: string
  /** How the user is told. */
  tellBy?: Telling
}
/** Sends what a row's button does (deleting, withdrawing), says how it went, and returns whether it was done. */
export async function sendAndTell({ wait, success, done, refused, tellBy = 'alert', ...request }: Change) {
  const answer = await busy(wait, () => http(request))
  const refusal = refusalOf(answer, success)
  const text = refusal ? (refused ?? refusal) : done
  if (text) tell(text, tellBy)
  return !refusal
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

function refusalOf(answer: Answer, success: string | null) {
  if (success === null) return refusedInWords(answer)
  return ok(answer, success) ? undefined : answer.flag || '操作失败'
}
