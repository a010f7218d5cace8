import { alert, confirm, once, toast } from '@/core/feedback'
import { ok, type Params, tellNothing } from '@/core/http'
import { back } from '@/core/screens'
import { booking } from '@/kit/draft/booking'
import { wordsOf } from '@/kit/list/serverPage'
import { type Check, passes } from '@/kit/form/checks'

/** A form is opened to apply, to look, or to decide. */
export type Mode = '0' | '1' | '2'
const decisions = {
  0: { comment: '通过', question: '确认审核通过？' },
  1: { comment: '驳回', question: '确认审核退回？' },
  2: { comment: '', question: '确认重新提交？' },
}

interface DecisionRules {
  url: string
  /** Sees to the signature that the step needs; false when there is none, and the user has been told. */
  signed(): Promise<boolean>
  checks?(): Check[]
  params(): Params
  /** The status "1" comes with the reason. */
  refusesInWords?: boolean
}
/** One step of the server's workflow: passing, returning or submitting again. Whatever fails leaves the form as it is. */
export function flowDecision({ url, signed, checks, params, refusesInWords }: DecisionRules) {
  const book = booking('提交中...')
  return once(async (flag: '0' | '1' | '2') => {
    const { comment, question } = decisions[flag]
    if (!(await signed()) || !passes(checks?.() ?? [], 'alert') || !(await confirm('确认', question))) return
    const sent = book({ method: 'post', url, params: { ...params(), comment }, timeout: 60_000, quiet: true })
    const answer = await sent.catch(failure => tellNothing(failure))
    if (answer === undefined) return
    if (ok(answer, '0')) {
      toast('审核成功！', 'middle')
      return back()
    }
    const reason = refusesInWords && ok(answer, '1') && (typeof answer.t === 'string' ? answer.t : wordsOf(answer))
    void (reason ? alert('提示', reason) : alert('审核失败，请重新提交！', ''))
  })
}
