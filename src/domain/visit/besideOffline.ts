import { getNowDate } from '@/core/dates'
import { confirm } from '@/core/feedback'
import { myVisits, visits } from '@/domain/local/visits'

const besideOffline =
  '您今天已在“离线作业”中签到该杆塔，记录尚未上传。请先到“离线作业”中签退并上传，否则会产生两条巡视记录。'

/**
 * Whether a visit may begin at a tower, or end. Where the phone has one of today that was made without signal, no server
 * knows of that: a second one begins only if the user wants it, and never by itself. One that is open on the server, begun
 * at `since`, is left open where he has gone on without signal, as the upload joins the two.
 */
export async function mayVisit(opobjid: string, byHand: boolean, since = getNowDate()) {
  const waiting = await visits.all({ ...myVisits(), opobjid, remark: null }).catch(() => [])
  // "1" are spot photos, which are no patrol
  const isHere = waiting.some(({ sspflag, intime = '' }) => sspflag !== '1' && intime >= since)
  return !isHere || (byHand && (await confirm('巡视', besideOffline, { ok: '仍要继续' })))
}
