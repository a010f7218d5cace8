import { alert, showToastTop } from '@/core/feedback'
import { type Answers, back } from '@/core/screens'
import { checkTowerPosition, visitToContinue } from '@/domain/local/visits'
import { type Measured, towerCheck } from '@/domain/towerCheck/towerCheck'

/** What the check changes in the plan's tower. The check-in then measures the distance to this place. */
interface Checked {
  longitude_gps: string
  latitude_gps: string
  opstatus: '3'
}
export interface RgJiaoyanParams extends Answers<Checked> {
  /** `id` is that of the tower's row in the plan. */
  item: { id: string; tower_id: string; dayTaskId?: string; towerName?: string }
}

const placeOf = ({ at }: Measured) => ({ longitude_gps: String(at.lontitude), latitude_gps: String(at.latitude) })

/** The check of a tower's position without signal: it waits on the phone, and goes up with the visit that follows. */
export const rgJiaoyanTowerOfflineCtrl = ({ item, answer = back }: RgJiaoyanParams) =>
  towerCheck({
    towerName: item.towerName,
    photoNeeded: true,
    async save(measured) {
      const { tower_id: opobjid, dayTaskId: day_task_id } = item
      // he may come back to it from the home after his check-in: no visit would take it along any more
      if (await visitToContinue({ opobjid, day_task_id, sspflag: '0' })) {
        void alert('杆塔校验', '您已在该杆塔签到，本次校验没有保存。')
        return false
      }
      await checkTowerPosition({ ...item, day_task_id }, placeOf(measured), measured.photo!)
      return true
    },
    done(measured) {
      showToastTop('杆塔校验成功')
      answer({ ...item, ...placeOf(measured), opstatus: '3' })
    },
  })
