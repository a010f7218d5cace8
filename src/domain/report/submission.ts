import { busy, notice, once } from '@/core/feedback'
import { http, type Params } from '@/core/http'
import type { DangerRecord } from '@/domain/danger/dangerRecord'
import { reported } from '@/domain/danger/events'
import { makeOnce, type Sent } from '@/kit/draft/makeOnce'
import type { PagedListOf } from '@/kit/list/pagedList'

/** Says the first thing that is missing; when nothing is, posts the record, and only once however often it is tapped. */
export const submission = (
  gaps: () => [missing: boolean, text: string][],
  post: () => Promise<unknown>,
  then: () => Promise<unknown>,
) =>
  once(async () => {
    const gap = gaps().find(([missing]) => missing)
    if (gap) return notice(gap[1])
    await busy('风险提交中...', 10_000, post)
    await then()
  })

/**
 * Posts the record of a draft. Where the answer to an earlier attempt got lost, the user's own reports tell whether it
 * came: it is not posted twice.
 */
export async function postRecord(
  draft: { id: string; form: { sent?: Sent } },
  own: Pick<PagedListOf<DangerRecord>, 'refresh' | 'rows'>,
  url: string,
  params: Params,
) {
  const post = () => http<DangerRecord | undefined>({ method: 'post', url, params })
  const answer = await makeOnce(draft.form, {}, post, async () => {
    await own.refresh()
    const there = own.rows.find(({ id }) => id === draft.id)
    return there && { status: '0', t: there }
  })
  reported.tell(String(params.recordTower))
  return answer
}
