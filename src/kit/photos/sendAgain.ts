import { confirm, feedback, toast } from '@/core/feedback'
import { tellFailure } from '@/core/http'
import { deleteRefused, type Outgoing, sendWaiting } from '@/core/outbox'

/**
 * Sends waiting files again. One that the server does not take, or that the phone cannot read any more, would wait for
 * ever: the user is told why, and decides whether it is deleted.
 */
export async function sendAgain(files: () => Outgoing[]) {
  let isLost = false
  for (const owner of new Set(files().map(entry => entry.owner))) {
    await sendWaiting(owner, { lost: () => (isLost = true) })
    // on a silent network each further record would have the user wait until its time runs out
    if (isLost) break
  }
  const refused = files().filter(entry => entry.refused)
  // a busy server takes them later: the user only reads why they still wait
  if (!refused.length) {
    // a server that is first asked whether it has a file already is asked quietly
    if (isLost) return tellFailure(-1, true)
    // where the session has ended, the question whether to log in again says so
    if (!feedback.questions.length) toast(files().find(entry => entry.reason)?.reason ?? '', 'bottom')
    return
  }
  const reasons = [...new Set(refused.map(entry => entry.reason))].join('\n')
  const text = `有${refused.length}个文件没有被接收：\n${reasons}\n要从手机中删除吗？`
  if (!(await confirm('上传失败', text, { cancel: '保留', ok: '删除' }))) return
  for (const entry of refused) await deleteRefused(entry)
}

/** A tap on a file of a strip that has failed; where it fails again, the user reads why. */
export async function sendListAgain(list: { send(): Promise<number>; why(): string }) {
  if (await list.send()) toast(list.why(), 'bottom')
}
