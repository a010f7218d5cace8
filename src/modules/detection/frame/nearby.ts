import { notice, pick } from '@/core/feedback'
import { getPosition } from '@/core/position'
import { towersNear } from '@/domain/towers/nearChoice'
import type { Tower } from '@/domain/towers/records'
import type { Detection, FormTable } from './formTable'

/** A nearby tower under the names that a record has for it. */
export const placeOf = ({ id, towerNo, lineId, lineName, voltageGrade, voltageGradeStr }: Tower) => ({
  towerId: id,
  towerNo,
  lineId,
  lineName,
  voltageGrade,
  voltageGradeStr,
})

/** Asks once for the towers within 2000 m of the phone. Returns a function that lets the user take one of them. */
export function nearbyTowers<R extends Detection>(options: NonNullable<FormTable<R>['nearby']>) {
  const { take, label = tower => tower.towerName, noticeMs } = options
  let towers: Tower[] = []
  async function initNearTower() {
    towers = await towersNear(await getPosition())
  }
  void initNearTower()

  return async (record: R) => {
    if (!towers.length) return notice('附近没有杆塔！', noticeMs)
    const tower = await pick('附近杆塔', towers, label)
    if (tower) await take(tower, record)
  }
}
