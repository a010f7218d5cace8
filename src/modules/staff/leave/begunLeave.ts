import { account, context } from '@/core/context'
import { toast } from '@/core/feedback'
import { type Answer, ok, RequestFailed } from '@/core/http'
import { asList, locals } from '@/core/locals'
import { inDoubt, settleLeft } from '@/kit/saving'
import { cameBack, isBegun, type Leave, type LeaveForm, olvuApplyApp } from './application'
import { loadForm } from './assumed'

declare module '@/core/locals' {
  interface Stored {
    /** The application that the user has begun last, by his account, with what he has typed. Deleted once submitted. */
    [key: `leave_${string}`]: { id: string; taskId?: string; words: Partial<Leave> }
  }
}
/** The name of the save by which anybody takes his step. */
export const stepSave = 'leave'
const key = () => `leave_${account()}` as const

/** Whether the phone keeps what is typed into this application: the server gets it only with the submission. */
export const isKeptHere = (leave: Leave) => !!leave.id && isBegun(leave) && leave.id === locals.getObject(key()).id
export const keptWords = () => locals.getObject(key()).words ?? {}
export const keepWords = ({ id = '', taskId }: Leave, words: Partial<Leave>) =>
  locals.setObject(key(), { id, taskId, words })
export const dropBegun = () => locals.remove(key())
/** Drops the begun application if it has that id: it has been submitted, or deleted from the list. */
export function forgetBegun(id: unknown) {
  if (locals.getObject(key()).id === id) dropBegun()
}

/** The application in the list, if it was submitted: the server may not show its form any more. */
async function listedAsSubmitted(id: string) {
  const params = { userId: context.user.id, listType: '1', pageNo: 1, pageSize: 15 }
  const answer = await olvuApplyApp<{ list?: Leave[] } | undefined>('rsApplyList', params)
  if (!ok(answer, '0')) throw new RequestFailed('rsApplyList', 200, answer.flag)
  return asList(answer.t?.list).find(leave => leave.id === id && leave.applyState && !cameBack(leave))
}
/** What has gone out of an application, and may have arrived. */
const sentOf = (id?: string) => inDoubt(stepSave).find(({ attempt }) => attempt.about === JSON.stringify(id))
/**
 * The application over which the server has just failed: if it does so again, the user can still begin another one, but not
 * beside one of which nobody knows whether it is submitted.
 */
let failedOver: string | undefined
/** The form of the application that was begun last. Nothing when the server does not show it any more. */
async function loadBegun(): Promise<Answer<LeaveForm | undefined> | undefined> {
  const { id, taskId } = locals.getObject(key())
  if (!id) return undefined
  try {
    const answer = await loadForm({ id, taskId })
    failedOver = undefined
    return ok(answer, '0') && answer.t?.olvuApply ? answer : undefined
  } catch (failure) {
    const isServers = failure instanceof RequestFailed && failure.status >= 500
    if (isServers && failedOver === id && (!sentOf(id) || (await listedAsSubmitted(id)))) return undefined
    failedOver = isServers ? id : undefined
    throw failure
  }
}
/**
 * The form for a new application, or for the one that the user has begun and left. The server gives each an id at once,
 * so that files can be added before it is submitted.
 */
export async function loadNew() {
  const { id, words } = locals.getObject(key())
  const begun = await loadBegun()
  const leave = begun?.t?.olvuApply
  if (leave && isBegun(leave)) return begun
  const submitted = leave ?? (id && (await listedAsSubmitted(id)))
  if (submitted) {
    toast('上次提交的请假申请已保存成功', 'middle')
    // its form had it in doubt
    const sent = sentOf(id)
    if (sent) await settleLeft(sent.attempt, true)
  }
  const answer = await loadForm({})
  if (!ok(answer, '0')) return answer
  const fresh = answer.t?.olvuApply
  // the server has dropped the begun application: what was typed into it goes on in the new one
  if (fresh?.id) keepWords(fresh, submitted ? {} : (words ?? {}))
  else dropBegun()
  return answer
}
