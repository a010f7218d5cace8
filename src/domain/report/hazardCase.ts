import { context } from '@/core/context'
import { http, type Params, tellFailed, tellFailure } from '@/core/http'
import { store } from '@/core/refusals'
import { insertHazardUrl } from '@/domain/danger/assumed'
import { type DangerRecord } from '@/domain/danger/dangerRecord'
import { byId } from '@/kit/saving'
import { rowsWith, serverPage } from '@/kit/list'
import { unlessLost } from '@/kit/load'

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
export const caseById = byId(async id => {
  const open = await caseOf(id)
  if ('refused' in open || open.rows.length) return open
  const what = { method: 'get', url: '/olvuHiddenDangerYJ/getDangerRecord', params: { id } } as const
  const asked = http<DangerRecord | undefined>({ ...what, timeout: 15_000, quiet: true })
  const answer = await unlessLost(asked).catch(failure => {
    tellFailed(failure, () => tellFailure(failure.status))
    throw failure
  })
  const closed = answer?.t
  return rowsWith({ rows: closed ? [closed] : [] }, { id })
})

/** True when the server has taken the case; after a refusal the user has been told. */
export const sendCase = (record: Params) =>
  store({ method: 'post', url: insertHazardUrl, params: record, success: '1' })
