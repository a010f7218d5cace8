import { RequestFailed } from '@/core/http'
import type { Action } from '@/kit/list/listTable'
import { type Change, sendAndTell } from '@/kit/list/sendAndTell'

interface Settlement extends Pick<Change, 'url' | 'params' | 'success' | 'done' | 'tellBy'> {
  question: string
  /** What follows once the server has done it, before the list is loaded again. */
  arrived?: () => unknown
}

/** The button by which an applicant withdraws or deletes an application in its list. It asks first. */
export const settle = (label: string, { question, arrived, ...change }: Settlement): Action => ({
  label,
  confirm: ['提示', question],
  async run() {
    try {
      const isDone = await sendAndTell({ method: 'post', timeout: 15_000, wait: '提交中...', ...change })
      if (isDone) arrived?.()
      return isDone
    } catch (failure) {
      // it may have arrived all the same: the list is loaded again, and shows how the application stands. Without a
      // connection nothing went out, and the list, which could not be loaded either, stays
      if (failure instanceof RequestFailed && !failure.unsent) return true
      throw failure
    }
  },
  after: 'reload',
})
