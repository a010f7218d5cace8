import { notice } from '@/core/feedback'
import { nearTowers } from '@/domain/towers/nearChoice'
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

/** Looks for the towers near the phone as the form opens. Returns a function that lets the user take one of them. */
export function nearbyTowers<R extends Detection>({ take, label, noticeMs }: NonNullable<FormTable<R>['nearby']>) {
  const near = nearTowers({ label, none: () => notice('附近没有杆塔！', noticeMs) })
  void near.look()
  return async (record: R) => {
    const tower = await near.choose()
    if (tower) await take(tower, record)
  }
}
