import { getNowDate } from '@/core/dates'
import { confirm } from '@/core/feedback'
import { myVisits, visits } from '@/domain/local/visits'
import type { CheckInTarget } from './target'

const besideOffline =
  '您今天已在“离线作业”中签到该杆塔，记录尚未上传。请先到“离线作业”中签退并上传，否则会产生两条巡视记录。'

/** Those visits of the phone beside which the user wants another: he is not asked again when he ends it. */
const accepted = new Set<string>()

/**
 * Whether a visit may begin at a tower, or end. Where the phone has one of today that was made without signal, no server
 * knows of that: a second one begins only if the user wants it, and never by itself. One that is open on the server stays
 * so, as the upload joins the two. Two tasks of the day that have the same tower want two visits.
 */
export async function mayVisit({ id, workIdForDay }: Pick<CheckInTarget, 'id' | 'workIdForDay'>, byHand: boolean) {
  const waiting = await visits.all({ ...myVisits(), opobjid: id, remark: null }).catch(() => [])
  const here = waiting.filter(({ opid, sspflag, intime, day_task_id }) => {
    const isOfOther = !!workIdForDay && !!day_task_id && day_task_id !== workIdForDay
    // "1" are spot photos, which are no patrol
    return sspflag !== '1' && intime?.startsWith(getNowDate()) && !isOfOther && !accepted.has(opid)
  })
  if (!here.length) return true
  const isWanted = byHand && (await confirm('巡视', besideOffline, { ok: '仍要继续' }))
  if (isWanted) for (const { opid } of here) accepted.add(opid)
  return isWanted
}
