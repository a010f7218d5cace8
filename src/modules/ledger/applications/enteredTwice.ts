import { confirm, loading } from '@/core/feedback'
import { unlessLost } from '@/kit/load'

// Asked right before something new goes into the ledger, or a record out of service, so that colleagues do not enter the
// same twice unawares. Each returns true where it may go in.

/** Where `isThere` finds that a colleague was quicker, the user reads what he has done, and says whether to go on. */
async function mayEnter(isThere: () => Promise<boolean>, found: string) {
  if (!(await unlessLost(loading(isThere)))) return true
  return confirm('提示', `${found}是否继续？`, { ok: '继续', cancel: '返回' })
}
/**
 * For a replacement. A colleague may have replaced the same record since the form was opened, or the approver has accepted
 * two applications for it: both new ones would then count as in service. `isStopped` reads whether the old record is out
 * of service by now.
 */
export const takesItsPlace = (isStopped: () => Promise<boolean>) =>
  mayEnter(isStopped, '原设备已停运或已被更换，继续可能使台账中出现重复设备。')
/** For a stop that was applied for: the owner of the line's equipment may have stopped the record at once meanwhile. */
export const isStillRunning = (isStopped: () => Promise<boolean>) =>
  mayEnter(isStopped, '该设备已停运，继续会使设备变更中出现重复的停运记录。')
/** For a correction that was applied for: the record may have been replaced meanwhile. */
export const isStillInPlace = (isStopped: () => Promise<boolean>) =>
  mayEnter(isStopped, '该设备已停运或已被更换，修改只写入旧设备，不会写入新设备。')
/** For a new tower: `isThere` asks whether its number is taken on the line. */
export const isNewTower = (towerNo: string, isThere: () => Promise<boolean>) =>
  mayEnter(isThere, `该线路已有编号为${towerNo}的杆塔，继续可能使台账中出现重复杆塔。`)
/** For a new line: `isThere` asks whether its name is taken. */
export const isNewLine = (lineName: string, isThere: () => Promise<boolean>) =>
  mayEnter(isThere, `台账中已有${lineName}，可能由同事刚刚新增。`)
