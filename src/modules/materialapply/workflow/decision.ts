import { alert, confirm, once, toast } from '@/core/feedback'
import { context } from '@/core/context'
import { http, ok, type Params, tellFailed } from '@/core/http'
import { back } from '@/core/screens'
import type { Step } from '@/domain/approvals/flowStep'
import { stepTaken } from '@/kit/draft/lookUps'
import { saving } from '@/kit/draft/saving'
import { refusalText } from '@/kit/list/serverPage'
import { type Check, passes } from '@/kit/form/checks'

/** A form is opened to apply, to look, or to decide. */
export type Mode = '0' | '1' | '2'
const decisions = {
  0: { comment: '通过', question: '确认审核通过？' },
  1: { comment: '驳回', question: '确认审核退回？' },
  2: { comment: '', question: '确认重新提交？' },
}

/** How far a paper has come: the steps that it has passed, and the name of the one at which it waits. */
export interface Progress {
  steps: readonly Step[]
  waitsAt?: string
}
const placeOf = ({ steps, waitsAt = '' }: Progress) => `${steps.length} ${waitsAt}`

interface DecisionRules {
  url: string
  /** Sees to the signature that the step needs; false when there is none, and the user has been told. */
  signed(): Promise<boolean>
  checks?(): Check[]
  params(): Params
  /** How far the paper had come when the form was opened. */
  shown(): Progress
  /** How far it has come by now; nothing when the server does not say. */
  now(): Promise<Progress | undefined>
  /** The status "1" comes with the reason. */
  refusesInWords?: boolean
}
/**
 * One step of the server's workflow: passing, returning or submitting again. Whatever fails leaves the form as it is.
 */
export function flowDecision({ url, signed, checks, params, shown, now, refusesInWords }: DecisionRules) {
  /** Who takes the step, where nobody but the user can: an applicant submits his own paper again. */
  let onlyBy: string | undefined
  const send = saving({
    wait: '提交中...',
    async send(comment: string) {
      const request = { method: 'post', url, params: { ...params(), comment }, timeout: 60_000, quiet: true } as const
      const answer = await http(request)
      if (ok(answer, '0')) return true
      const reason =
        refusesInWords && ok(answer, '1') && (typeof answer.t === 'string' ? answer.t : refusalText(answer))
      void (reason ? alert('提示', reason) : alert('审核失败，请重新提交！', ''))
    },
    lookUp: stepTaken({
      from: () => placeOf(shown()),
      async now() {
        const record = await now()
        const by = onlyBy ?? record?.steps[shown().steps.length]?.assigneeName
        return record && { record, at: placeOf(record), by }
      },
      leave: back,
    }),
  })
  return once(async (flag: '0' | '1' | '2') => {
    const { comment, question } = decisions[flag]
    if (!(await signed()) || !passes(checks?.() ?? [], 'alert') || !(await confirm('确认', question))) return
    onlyBy = flag === '2' ? context.user.id : undefined
    if (!(await send(comment).catch(failure => tellFailed(failure)))) return
    toast('审核成功！', 'middle')
    back()
  })
}
