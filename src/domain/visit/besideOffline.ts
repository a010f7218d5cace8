import { getNowDate } from '@/core/dates'
import { confirm } from '@/core/feedback'
import { openVisits } from '@/domain/local/visits'

const besideOffline = '您已在“离线作业”中签到该杆塔，尚未签退。请到“离线作业”中签退并上传，再次签到会产生两条巡视记录。'

/**
 * Whether a visit may begin at a tower. Where the user has checked in today without signal, and not out, no server knows of
 * that visit yet: a second one begins only if he wants it, and never by itself.
 */
export async function mayBegin(towerId: string, byHand: boolean) {
  const open = await openVisits().catch(() => [])
  // "1" are spot photos, which are no patrol
  const isHere = open.some(
    ({ opobjid, sspflag, intime }) => opobjid === towerId && sspflag !== '1' && intime?.startsWith(getNowDate()),
  )
  return !isHere || (byHand && (await confirm('巡视', besideOffline, { ok: '仍要签到' })))
}
