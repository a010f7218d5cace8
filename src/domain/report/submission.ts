import { watch } from 'vue'
import { busy, once, showToastTop } from '@/core/feedback'
import { http, ok, type Params } from '@/core/http'
import type { Position } from '@/core/position'
import { type DangerRecord, taken } from '@/domain/danger/dangerRecord'
import { reported } from '@/domain/danger/events'
import { type Drafted, fileOnce, type Sent } from '@/kit/draft/makeOnce'
import { type Check, passes } from '@/kit/form/checks'
import type { PagedListOf } from '@/kit/list/pagedList'
import { wordsOf } from '@/kit/list/serverPage'

/**
 * Says the first thing that is missing; when nothing is, posts the record, and only once however often it is tapped.
 * `post` answers true when the server has taken it.
 */
export const submission = (
  gaps: () => Check[],
  post: () => Promise<boolean>,
  then: () => Promise<unknown>,
  saying = '风险提交中...',
) =>
  once(async () => {
    if (!passes(gaps(), 'notice')) return
    if (await busy(saying, 10_000, post)) await then()
  })

/** What a report's form holds of its files: where the first was made, and those that came along from elsewhere. */
const ofFiles = ['at', 'attached', 'copies', 'noticeFiles']
/**
 * Posts the record of a draft. Where the answer to an earlier attempt got lost, the user's own reports tell whether it
 * came: it is not posted twice. A refusal is told and answers nothing; the draft then stays as it is. Nothing is answered
 * either when the form has gone on with another record.
 * `likely` is for a request whose success code is only supposed: after any other status the user's reports decide too.
 */
export async function postRecord<F extends { sent?: Sent }>(
  draft: Drafted<F>,
  own: Pick<PagedListOf<DangerRecord>, 'refresh' | 'rows'>,
  url: string,
  params: Params,
  likely?: string,
) {
  let attempt: Sent | undefined
  function post() {
    attempt = draft.form.sent
    return http<DangerRecord | undefined>({ method: 'post', url, params })
  }
  async function listed() {
    await own.refresh()
    const there = own.rows.find(({ id }) => id === draft.id)
    return there && { status: likely ?? '0', t: there }
  }
  const answer = await fileOnce({ draft, name: '记录', make: post, find: listed, ofFiles })
  if (answer === undefined || !taken(answer)) return
  if (likely && !ok(answer, likely)) {
    // until it is seen it is as one that got no answer
    draft.form.sent = attempt
    if (!(await listed())) return void showToastTop(wordsOf(answer) || '上报失败，请重试!')
    draft.form.sent = undefined
  }
  reported.tell(String(params.recordTower))
  return { record: answer.t }
}

/**
 * Where a report was made: where its first photo was taken. One that is finished later, in the car or the office, would
 * else lead the repair crew there.
 */
export function reportPlace(
  draft: { form: { at?: Position }; photos: { photos: readonly unknown[] } },
  here: () => Position | undefined,
) {
  watch(
    () => draft.photos.photos.length > 0 && here(),
    at => at && (draft.form.at ??= at),
  )
  return () => draft.form.at ?? here()
}
