import type { Action } from '@/kit/list/listTable'
import { type Change, sendAndTell } from '@/kit/list/sendAndTell'

type Settlement = Pick<Change, 'url' | 'params' | 'success' | 'done' | 'tellBy'> & { question: string }

/** The button by which an applicant withdraws or deletes an application in its list. It asks first. */
export const settle = (label: string, { question, ...change }: Settlement): Action => ({
  label,
  confirm: ['提示', question],
  run: () => sendAndTell({ method: 'post', timeout: 15_000, wait: '提交中...', ...change }),
  after: 'reload',
})
