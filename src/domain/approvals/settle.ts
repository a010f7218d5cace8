import { type Action, type Change, orShownAnew, sendAndTell } from '@/kit/list'

interface Settlement extends Pick<Change, 'url' | 'params' | 'success' | 'done' | 'tellBy'> {
  question: string
  /** What follows once the server has done it, before the list is loaded again. */
  arrived?: () => unknown
}

/** The button by which an applicant withdraws or deletes an application in its list. It asks first. */
export const settle = (label: string, { question, arrived, ...change }: Settlement): Action => ({
  label,
  confirm: ['提示', question],
  run: () =>
    orShownAnew(async () => {
      const isDone = await sendAndTell({ method: 'post', timeout: 15_000, wait: '提交中...', ...change })
      if (isDone) arrived?.()
      return isDone
    }),
  after: 'reload',
})
