import { alert, confirm, once, toast } from '@/core/feedback'
import { context } from '@/core/context'
import { http, ok, type Params, tellFailed } from '@/core/http'
import { hasStored, refusalText } from '@/core/refusals'
import { back } from '@/core/screens'
import { decisionsOn, type Step } from '@/domain/approvals/flowStep'
import { type KeptForm, stepTaken } from '@/kit/saving'
import { type Check, passes, showsTheSame } from '@/kit/form'

/** What a form is opened for. */
export const modes = { apply: '0', look: '1', decide: '2' } as const
export type Mode = (typeof modes)[keyof typeof modes]
/** What its button does: it passes the paper, returns it to its applicant, or submits it once more. */
export const decisions = { pass: '0', sendBack: '1', resubmit: '2' } as const
export type Decision = (typeof decisions)[keyof typeof decisions]
const texts = {
  [decisions.pass]: { comment: '通过', question: '确认审核通过？' },
  [decisions.sendBack]: { comment: '驳回', question: '确认审核退回？' },
  [decisions.resubmit]: { comment: '', question: '确认重新提交？' },
}

/** How far a paper has come: the steps that it has passed, and the name of the one at which it waits. */
export interface Progress {
  steps: readonly Step[]
  waitsAt?: string
  /** The name of who has written it. */
  applicant?: string
}
const decisionsIn = ({ steps, applicant }: Progress) => decisionsOn(steps, applicant)
const placeOf = (paper: Progress) => `${decisionsIn(paper).length} ${paper.waitsAt ?? ''}`

interface DecisionRules {
  url: string
  /** What `keepEntered` has returned for the form. */
  form: Pick<KeptForm, 'saving'>
  /** Sees to the signature that the step needs. False when there is none, which the user has been told. */
  signed(): Promise<boolean>
  checks?(): Check[]
  params(): Params
  /** How far the paper had come when the form was opened. */
  shown(): Progress
  /** Reads how far the paper has come now; `show` puts it into the page. Nothing when the server does not say. */
  now(): Promise<(Progress & { show(): unknown }) | undefined>
  /**
   * What the user decides on. The applicant may have withdrawn the paper, changed it and submitted it again. It then
   * waits at the same step, so the decision is sent only if `seen` returns the same after `show`.
   */
  seen(): unknown
  /** An answer with the status "1" says why the decision was refused. */
  refusesInWords?: boolean
}
/** Returns the function that takes one step of the server's workflow. When that fails, the form stays as it is. */
export function flowDecision({ url, form, signed, checks, params, shown, now, seen, refusesInWords }: DecisionRules) {
  let latest: Awaited<ReturnType<typeof now>>
  /**
   * Whether the paper is back with its applicant, and has nobody to decide it. Only the name of its status says so: a
   * server may leave out the steps that others have taken.
   */
  const isWithdrawn = () => /[撤退]回/.test(latest?.waitsAt ?? '')
  const resubmits = (comment: string) => comment === texts[decisions.resubmit].comment
  const send = form.saving({
    wait: '提交中...',
    decision: comment => comment || '重新提交',
    prepare: () =>
      showsTheSame(
        () => [seen(), shown().steps.length],
        async () => void latest?.show(),
      ),
    async send(comment: string) {
      const request = { method: 'post', url, params: { ...params(), comment }, timeout: 60_000, quiet: true } as const
      const answer = await http(request)
      if (hasStored(answer, '0', true)) return true
      const words = typeof answer.t === 'string' ? answer.t : refusalText(answer)
      if (refusesInWords && ok(answer, '1') && words) void alert('提示', words)
      else if (!latest || (isWithdrawn() && !resubmits(comment)))
        void alert('审核失败，该申请可能已被撤回或删除，请返回列表核对！', words)
      else void alert('审核失败，请重新提交！', words)
    },
    lookUp: stepTaken({
      // a decision does not name its step: after a colleague has taken it, the decision would count for the next one
      asksFirst: true,
      // nobody else can submit his own paper once more
      sent: comment => ({ ...shown(), onlyBy: resubmits(comment) ? context.user.empName : undefined }),
      from: placeOf,
      async now({ onlyBy, ...before }) {
        latest = await now()
        const firstNewStep = latest && decisionsIn(latest)[decisionsIn(before).length]
        const by = onlyBy ?? firstNewStep?.assigneeName
        const isBack = !onlyBy && !firstNewStep && isWithdrawn()
        return latest && { record: latest, at: placeOf(latest), by, isWithdrawn: isBack }
      },
    }),
    settled: () => toast('审核成功！', 'middle'),
    leave: back,
  })
  return once(async (decision: Decision) => {
    const { comment, question } = texts[decision]
    if (!(await signed())) return
    if (!passes(checks?.() ?? [], 'alert')) return
    if (await confirm('确认', question)) await send(comment).catch(failure => tellFailed(failure))
  })
}
