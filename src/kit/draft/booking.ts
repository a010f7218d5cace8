import { busy, confirm } from '@/core/feedback'
import { type Answer, http, type Request, RequestFailed } from '@/core/http'

/** A request that was turned away before anybody worked on it has booked nothing. */
const mayBeBooked = (failure: unknown) =>
  failure instanceof RequestFailed && !(failure.status >= 400 && failure.status < 500)

/**
 * Makes what sends a form's saves, under an overlay. A save whose answer got lost may have been booked, so the next
 * one is sent only when the user says so; if he does not, there is no answer. A form that has a draft keeps the
 * `memory` of this in it.
 */
export function booking(wait = '保存中 请稍后...', memory: { lost?: boolean } = {}) {
  return async function book<T = unknown>(request: Request): Promise<Answer<T> | undefined> {
    const doubt = '上次提交没有收到答复，可能已经成功。请先核实，以免重复提交。'
    const { lost } = memory
    if (lost && !(await confirm('提示', doubt, { ok: '仍要提交' }))) return
    // said beforehand: the app may be closed while it waits
    memory.lost = true
    try {
      const answer = await busy(wait, Math.max(60_000, request.timeout ?? 0), () =>
        http<T>({ timeout: 60_000, ...request }),
      )
      memory.lost = false
      return answer
    } catch (failure) {
      memory.lost = lost || mayBeBooked(failure)
      throw failure
    }
  }
}

/** For a screen that sends saves of several records: one that got no answer puts only its own `record` in doubt. */
export function bookings(wait?: string) {
  const memories: Record<string, { lost?: boolean }> = {}
  return <T = unknown>(record: string, request: Request) => booking(wait, (memories[record] ??= {}))<T>(request)
}
