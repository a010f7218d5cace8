import { alert, busy } from '@/core/feedback'
import { type Answer, http, ok, type Params, refusedInWords, RequestFailed, tellNothing } from '@/core/http'
import { asList } from '@/core/locals'
import { judgeSave, type SaveRules } from '@/domain/material/answers'
import { wordsOf } from '@/kit/list/serverPage'

/** The equipment service lies on the main server, in every edition. */
const address = (operation: string) => `/uavMaterialApp/${operation}`
export type Body = { params?: Params; json?: undefined; contentType?: string } | { json: unknown }

/** A look-up that answers quickly, unless it may take its time; its failures are told as everywhere. */
export const lookUp = <T>(operation: string, params?: Params, { slow = false } = {}) =>
  http<T | undefined>({ method: 'get', url: address(operation), params, timeout: slow ? undefined : 5000 })

async function told<T>(work: () => Promise<T>) {
  try {
    return await work()
  } catch (failure) {
    tellNothing(failure)
    throw failure
  }
}
/** Covers the screen for as long as a post may take: what came later would meet another screen. */
export const waiting = <T>(work: () => Promise<T>, text = '加载中,请稍候...') => busy(text, 60_000, () => work())
export const equipmentRequest = (operation: string, body: Body) =>
  ({ method: 'post', url: address(operation), ...body, timeout: 60_000, quiet: true }) as const

interface EquipmentAnswer<T> extends Answer<T | undefined> {
  /** A new application's number, or the model that an answer is about. */
  params?: string
}
export const post = <T>(operation: string, body: Body = {}): Promise<EquipmentAnswer<T>> =>
  told(async () => {
    const answer = await http<T | undefined>(equipmentRequest(operation, body))
    // an empty answer has no members; any other text is some gateway's
    if (typeof answer === 'object' || !answer) return answer
    throw new RequestFailed(operation, 200, String(answer))
  })
/** The rows of a list that comes in one piece, whatever its status says; a refusal in words is told, and fails. */
export async function listOf<R>(operation: string, params?: Params) {
  const answer = await post<R[]>(operation, { params })
  const refusal = refusedInWords(answer)
  if (!refusal) return asList(answer.t)
  // taken for an empty list, it would let an application that has arrived be sent a second time
  void alert('提示', refusal)
  throw new RequestFailed(operation, 200)
}
/** The record of a screen; nothing when the service did not give it. */
export async function recordOf<T>(operation: string, params: Params, success?: string) {
  const answer = await post<T>(operation, { params })
  return success === undefined || ok(answer, success) ? (answer.t ?? undefined) : undefined
}

interface Step {
  wait?: string
  /** The status that is known to mean success; without it only a refusal in words counts. */
  success?: string
}
/** Takes a step that needs no form, such as deleting or withdrawing. A refusal is said; true when it was taken. */
export async function act(operation: string, body: Body, { wait, success }: Step = {}) {
  const answer = await waiting(() => post(operation, body), wait)
  const refused = success === undefined ? refusedInWords(answer) !== undefined : !ok(answer, success)
  if (refused) void alert('提示', wordsOf(answer) || '操作失败！')
  return !refused
}

/** Sends a record; the caller tells its failures. An answer that is none has told nobody whether the service has it. */
export async function sendRecord(operation: string, body: Body) {
  const answer = await http<unknown>(equipmentRequest(operation, body))
  if (typeof answer === 'object') return answer
  throw new RequestFailed(operation, 200, String(answer))
}
/** How a form's record is saved, for `saving`: true when the service has it, else the user has been told why not. */
export const storing = {
  wait: '保存中,请稍候...',
  send: async (operation: string, body: Body, rules?: SaveRules) =>
    judgeSave(await told(() => sendRecord(operation, body)), rules) === 'saved',
}
