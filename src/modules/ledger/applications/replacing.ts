import { confirm, loading } from '@/core/feedback'
import { unlessLost } from '@/kit/load/unlessLost'

const goesOn = (question: string) => confirm('提示', question, { ok: '继续', cancel: '返回' })
/**
 * Asked right before a replacement goes into the ledger. A colleague may have replaced the same record since the form was
 * opened, or the approver has accepted two applications for it: both new ones would then count as in service.
 * `isStopped` reads whether the old record is out of service by now.
 */
export async function takesItsPlace(isStopped: () => Promise<boolean>) {
  if (!(await unlessLost(loading(isStopped)))) return true
  return goesOn('原设备已停运或已被更换，继续可能使台账中出现重复设备。是否继续？')
}
/**
 * The same for a new tower, which a colleague may have entered since: `isThere` asks whether its number is taken on the
 * line.
 */
export async function isNewTower(towerNo: string, isThere: () => Promise<boolean>) {
  if (!(await unlessLost(loading(isThere)))) return true
  return goesOn(`该线路已有编号为${towerNo}的杆塔，继续可能使台账中出现重复杆塔。是否继续？`)
}
