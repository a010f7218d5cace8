import { confirm, loading } from '@/core/feedback'

/**
 * Asked right before a replacement goes into the ledger. A colleague may have replaced the same record since the form was
 * opened, or the approver has accepted two applications for it: both new ones would then count as in service.
 * `isStopped` reads whether the old record is out of service by now.
 */
export async function takesItsPlace(isStopped: () => Promise<boolean>) {
  if (!(await loading(isStopped))) return true
  const question = '原设备已停运或已被更换，继续可能使台账中出现重复设备。是否继续？'
  return confirm('提示', question, { ok: '继续', cancel: '返回' })
}
