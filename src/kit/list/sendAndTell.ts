import { alert, busy } from '@/core/feedback'
import { type Answer, http, ok, type Request } from '@/core/http'

interface Change extends Request {
  /** Covers the screen meanwhile. */
  wait: string
  success: string
  /** What is said when it was done; without it, nothing. */
  done?: string
  /** What is said when it was not, in place of the server's `flag`. */
  refused?: (answer: Answer) => string
  /** How both are said, when not in an alert titled "提示". */
  tell?: (text: string) => unknown
}
/** Sends what a row's button does (deleting, withdrawing), says how it went, and answers whether it was done. */
export async function sendAndTell({ wait, success, done, refused, tell = inAlert, ...request }: Change) {
  const answer = await busy(wait, request.timeout ?? 15_000, () => http(request))
  const accepted = ok(answer, success)
  if (!accepted) void tell(refused?.(answer) ?? (answer.flag || '操作失败'))
  else if (done) void tell(done)
  return accepted
}
const inAlert = (text: string) => alert('提示', text)
