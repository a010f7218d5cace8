import { toast } from '@/core/feedback'
import { type Answer, ok, refusedInWords } from '@/core/http'

/** True unless the answer to a save refuses it, in words or by a status other than "0"; then the user reads why. */
export function accepted(answer: Answer) {
  const refusal = refusedInWords(answer)
  if (!refusal && (answer.status === undefined || ok(answer, '0'))) return true
  toast(answer.flag || refusal || '操作失败', 'bottom')
  return false
}
