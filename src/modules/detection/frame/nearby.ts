import { notice, pick } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { asList } from '@/core/locals'
import { getPosition } from '@/core/position'
import type { Detection, FormTable, NearTower } from './formTable'

/** A nearby tower under the names that a record has for it. */
export const placeOf = ({ id, towerNo, lineId, lineName, voltageGrade, voltageGradeStr }: NearTower) => ({
  towerId: id,
  towerNo,
  lineId,
  lineName,
  voltageGrade,
  voltageGradeStr,
})

/** Asks once for the towers within 2000 m of the phone, and answers what lets the user take one of them. */
export function nearbyTowers<R extends Detection>(options: NonNullable<FormTable<R>['nearby']>) {
  const { take, label = tower => tower.towerName, noticeMs } = options
  let towers: NearTower[] = []
  async function initNearTower() {
    const at = await getPosition()
    // the server takes the GPS position under these names
    const params = { longitudeBaidu: at.lontitude, latitudeBaidu: at.latitude, dist: 2000 }
    const answer = await http<NearTower[]>({ method: 'get', url: '/sys/chooseTowerByDistance', params })
    towers = ok(answer, '0') ? asList(answer.t) : []
  }
  void initNearTower()

  return async (record: R) => {
    if (!towers.length) return notice('附近没有杆塔！', noticeMs)
    const tower = await pick('附近杆塔', towers, label)
    if (tower) await take(tower, record)
  }
}
