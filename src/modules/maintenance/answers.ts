import { toast } from '@/core/feedback'
import { type Answer, ok, refusedInWords } from '@/core/http'

/** For a request whose statuses are not known: true unless its answer refuses it in words, which the user then reads. */
export function isUnrefused(answer: Answer) {
  const refusal = refusedInWords(answer)
  if (refusal) toast(answer.flag || refusal, 'bottom')
  return !refusal
}
/** For the save of a card: any status but "0" refuses it, too. */
export function accepted(answer: Answer) {
  if (!isUnrefused(answer)) return false
  const isAccepted = answer.status === undefined || ok(answer, '0')
  if (!isAccepted) toast(answer.flag || '操作失败', 'bottom')
  return isAccepted
}
