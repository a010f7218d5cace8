import { getNowDate } from '@/core/dates'
import { confirm } from '@/core/feedback'
import { myVisits, visits } from '@/domain/local/visits'
import { type CheckInTarget, planOf } from './target'

const besideOffline =
  '您已在“离线作业”中签到该杆塔，记录尚未上传。请先到“离线作业”中签退并上传，否则会产生两条巡视记录。'

/** "1" are spot photos, "tdfile" is a visit of the channel: neither is a patrol of the tower. */
const otherKinds = ['1', 'tdfile']

/**
 * Whether a visit may begin at a tower, or end. Where the phone has one of today, or one for the same plan of an earlier
 * day, that was made without signal, no server knows of that: a second one begins only if the user wants it, and never by
 * itself. One that is open on the server, begun at `since`, is left open where he has gone on without signal, as the upload
 * joins the two. It joins no visits of different plans or tasks: each has its own.
 */
export async function mayVisit(tower: CheckInTarget, byHand: boolean, since?: string) {
  const plan = planOf(tower)
  const waiting = await visits.all({ ...myVisits(), opobjid: tower.id, remark: null }).catch(() => [])
  const isHere = waiting.some(({ sspflag = '', day_task_id, intime = '' }) => {
    if (otherKinds.includes(sspflag) || (plan && day_task_id && day_task_id !== plan)) return false
    const isOfPlan = !!plan && day_task_id === plan
    return intime >= (since || (isOfPlan ? '' : getNowDate()))
  })
  return !isHere || (byHand && (await confirm('巡视', besideOffline, { ok: '仍要继续' })))
}
