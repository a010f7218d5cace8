import { busy, confirm, once } from '@/core/feedback'
import { type Answer, http, ok, type Params, refusedInWords } from '@/core/http'
import { type Telling, tell } from '@/kit/form/checks'

interface Settlement {
  url: string
  /** The status that means success; null where none is known. */
  success: string | null
  title?: string
  question: string
  done: string
  told?: Telling
  /** Runs when it was done: the list loads again. */
  after(): unknown
}

/** An applicant's way to withdraw or to delete an application: asks, sends, and tells how it went. */
export const settle = ({ url, success, title = '提示', question, done, told = 'alert', after }: Settlement) =>
  once(async (params: Params) => {
    if (!(await confirm(title, question))) return
    const answer = await busy('提交中...', 15_000, () => http({ method: 'post', url, params, timeout: 15_000 }))
    const refusal = refusalOf(answer, success)
    tell(refusal ?? done, told)
    if (!refusal) await after()
  })

function refusalOf(answer: Answer, success: string | null) {
  if (success === null) return refusedInWords(answer)
  return ok(answer, success) ? undefined : answer.flag || '操作失败'
}
