import { alert } from '@/core/feedback'
import { httpBare } from '@/core/http'
import { whetherShown } from '@/core/screens'

/** Digits, with at most one "+" or "-" among them: towers added later stand between two numbers, as in "6+1". */
export const checkIsAllNumber = (towerNo: string) => /^(?=.*\d)\d*[+-]?\d*$/.test(towerNo)
/** Numbers have three digits in a tower's name. */
export const padded = (towerNo: string) => towerNo.padStart(3, '0')

/** A tower's number on its line. */
export interface Numbered {
  /** The id of the line; empty for a new one. */
  id: string
  towerNo: string
}
export async function isTaken({ id: lineId, towerNo }: Numbered) {
  const params = lineId ? { lineId, towerNo } : {}
  return String(await httpBare({ method: 'get', url: '/bas/checkTowerNo', params })) === '1'
}

interface Check {
  /** The tower as it is typed now. */
  tower: () => Numbered
  accepted: () => void
}
/** Returns a function that checks whether a new tower can have its number: well formed, and free on its line. */
export function numberCheck({ tower, accepted }: Check) {
  const isShown = whetherShown()
  async function check(): Promise<boolean> {
    const { id, towerNo } = tower()
    if (!towerNo.trim()) return false
    const taken = await isTaken({ id, towerNo })
    // the user has gone on typing
    if (towerNo !== tower().towerNo || id !== tower().id) return check()
    const wellFormed = checkIsAllNumber(towerNo)
    if (wellFormed && !taken) {
      accepted()
      return true
    }
    const problem = wellFormed ? '杆塔号已存在' : '杆塔号格式不正确，请输入纯数字或者6+1(6-1)之类的字符...'
    if (isShown()) await alert('提示', problem)
    return false
  }
  let checking: Promise<boolean> | undefined
  // a tap on the save button leaves the number's field as well: both wait for one check
  return () => (checking ??= check().finally(() => (checking = undefined)))
}
