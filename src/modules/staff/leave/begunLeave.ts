import { account, context } from '@/core/context'
import { toast } from '@/core/feedback'
import { type Answer, ok, RequestFailed } from '@/core/http'
import { asList, locals } from '@/core/locals'
import { cameBack, isBegun, type Leave, type LeaveForm, olvuApplyApp } from './application'
import { loadForm } from './assumed'

declare module '@/core/locals' {
  interface Stored {
    /**
     * The application that the user has begun last, under his account, with his words: it goes on until it is
     * submitted.
     */
    [key: `leave_${string}`]: { id: string; taskId?: string; words?: Partial<Leave> }
  }
}
const key = () => `leave_${account()}` as const

/** Whether this is the application that the phone keeps: the server gets its words when it is submitted. */
export const isKeptHere = (leave: Leave) => !!leave.id && isBegun(leave) && leave.id === locals.getObject(key()).id
export const keptWords = () => locals.getObject(key()).words ?? {}
export const keepWords = ({ id = '', taskId }: Leave, words: Partial<Leave>) =>
  locals.setObject(key(), { id, taskId, words })
/** The next application begins without the words of the last. */
export const dropBegun = () => locals.remove(key())
/** For an application that has been submitted, or deleted from the list. */
export function forgetBegun(id: unknown) {
  if (locals.getObject(key()).id === id) dropBegun()
}

/** Whether the list has it as submitted, for an application whose form the server does not show any more. */
async function isListedAsSubmitted(id: string) {
  const params = { userId: context.user.id, listType: '1', pageNo: 1, pageSize: 15 }
  const answer = await olvuApplyApp<{ list?: Leave[] } | undefined>('rsApplyList', params)
  if (!ok(answer, '0')) throw new RequestFailed('rsApplyList', 200, answer.flag)
  return asList(answer.t?.list).some(leave => leave.id === id && leave.applyState && !cameBack(leave))
}
/** The form of the application that was begun last; nothing when the server refuses it, or fails over it. */
async function loadBegun(): Promise<Answer<LeaveForm | undefined> | undefined> {
  const { id, taskId } = locals.getObject(key())
  if (!id) return undefined
  try {
    const answer = await loadForm({ id, taskId })
    return ok(answer, '0') && answer.t?.olvuApply ? answer : undefined
  } catch (failure) {
    // a server that fails over this application must not keep the user from the next one
    if (failure instanceof RequestFailed && failure.status >= 500) return undefined
    throw failure
  }
}
/**
 * The form for a new application. The server gives each one an id at once, so that files can be added to it before it is
 * submitted: one that was begun and left is gone on with.
 */
export async function loadNew() {
  const { id, words } = locals.getObject(key())
  const begun = await loadBegun()
  const leave = begun?.t?.olvuApply
  const isSubmitted = leave ? !isBegun(leave) : !!id && (await isListedAsSubmitted(id))
  if (begun && !isSubmitted) return begun
  if (isSubmitted) toast('上次提交的请假申请已保存成功', 'middle')
  const answer = await loadForm({})
  if (!ok(answer, '0')) return answer
  const fresh = answer.t?.olvuApply
  // words that were not submitted go on in the new application, where the server does not give the old one any more
  if (fresh?.id) keepWords(fresh, isSubmitted ? {} : (words ?? {}))
  else dropBegun()
  return answer
}
