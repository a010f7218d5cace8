import { context } from '@/core/context'
import { showToastTop } from '@/core/feedback'
import { http, ok, type Params, RequestFailed, tellFailed, tellFailure } from '@/core/http'
import { insertHazardStatus, insertHazardUrl } from '@/domain/danger/assumed'
import { type DangerRecord, isAccepted } from '@/domain/danger/dangerRecord'
import { byId, rowsWith } from '@/kit/draft/lookUps'
import { refusalText, serverPage } from '@/kit/list/serverPage'
import { unlessLost } from '@/kit/load/unlessLost'

// How a new hidden-danger case reaches the server, and how it is looked up there.

/** The user's open cases: they come in one answer. */
export const openCases = () => ({
  method: 'get' as const,
  url: '/olvuHiddenDangerYJ/getDangerRecordList',
  params: { onFinish: '1', recordUserId: context.user.id },
  timeout: 15_000,
})
// with the status of success, no list means that the user has no open cases
const caseOf = async (id: string) =>
  rowsWith(await serverPage<DangerRecord>(1, { ...openCases(), success: '1' }), { id })

/**
 * Looks up whether a case has arrived, by the id that the phone gave it. A reviewer may have closed it since: then it is
 * not among the open ones, and is asked for by itself. Where the server answers that with an error, as it may for an id
 * that it does not know, the list alone counts, and the user is told of no error.
 */
export const caseById = (id: () => string) =>
  byId(async () => {
    const open = await caseOf(id())
    if ('refused' in open || open.rows.length) return open
    const what = { method: 'get', url: '/olvuHiddenDangerYJ/getDangerRecord', params: { id: id() } } as const
    const asked = http<DangerRecord | undefined>({ ...what, timeout: 15_000, quiet: true })
    const answer = await unlessLost(asked).catch(failure => {
      tellFailed(failure, () => tellFailure(failure.status))
      throw failure
    })
    const closed = answer?.t
    return rowsWith({ rows: closed ? [closed] : [] }, { id: id() })
  })

/** True when the server has taken the case; after a refusal the user has been told. */
export async function sendCase(id: string, record: Params) {
  const answer = await http({ method: 'post', url: insertHazardUrl, params: record })
  if (!isAccepted(answer)) return false
  if (ok(answer, insertHazardStatus)) return true
  // the status of success is only assumed: after any other status the list of open cases decides. If that list cannot
  // be had, nobody knows, and the case counts as sent without an answer
  const inDoubt = new RequestFailed(insertHazardUrl, 200)
  // `inDoubt` replaces the list's own failure: a 4xx would say that nothing was stored, and the case would go out again
  const listed = await caseOf(id).catch(() => Promise.reject(inDoubt))
  if ('refused' in listed) {
    tellFailure(200)
    throw inDoubt
  }
  if (!listed.rows.length) showToastTop(refusalText(answer) || '上报失败，请重试!')
  return listed.rows.length > 0
}
