import { getNowDate } from '@/core/dates'
import { confirm } from '@/core/feedback'
import { myVisits, visits } from '@/domain/local/visits'

const besideOffline =
  '您今天已在“离线作业”中签到该杆塔，记录尚未上传。请先到“离线作业”中签退并上传，否则会产生两条巡视记录。'

/** Those visits of the phone beside which the user wants another: he is not asked again when he ends it. */
const accepted = new Set<string>()

/**
 * Whether a visit may begin at a tower, or end. Where the phone has one of today that was made without signal, no server
 * knows of that: a second one begins only if the user wants it, and never by itself. One that is open on the server stays
 * so, as the upload joins the two.
 */
export async function mayVisit(opobjid: string, byHand: boolean) {
  const waiting = await visits.all({ ...myVisits(), opobjid, remark: null }).catch(() => [])
  // "1" are spot photos, which are no patrol
  const here = waiting.filter(
    ({ opid, sspflag, intime }) => sspflag !== '1' && intime?.startsWith(getNowDate()) && !accepted.has(opid),
  )
  if (!here.length) return true
  const isWanted = byHand && (await confirm('巡视', besideOffline, { ok: '仍要继续' }))
  if (isWanted) for (const { opid } of here) accepted.add(opid)
  return isWanted
}
