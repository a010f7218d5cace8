import { context } from '@/core/context'
import { busy, toast } from '@/core/feedback'
import { type Answer, RequestFailed } from '@/core/http'
import { hasStored, withReason } from '@/core/refusals'
import { Unreadable, upload, whyNotSent } from '@/core/upload'
import type { FileRecord } from './requests'

/** Uploads a file of the phone into a folder, and tells the user how it went. Returns the server's answer. */
export async function sendDocument(file: string, datatypeId?: string) {
  const giveUp = new AbortController()
  const tellFailed = (answer?: unknown) => toast(withReason('失败文件上传!', answer), 'bottom')
  const send = () =>
    upload<Answer<FileRecord>>({
      url: '/dataCenter/dataCenterUpload',
      file,
      fields: { type: 'fileupload', userid: context.user.id, datatypeId },
      // a film may take hours
      timeout: 0,
      signal: giveUp.signal,
      accepted: null,
    })
  try {
    const answer = await busy('正在上传,请稍候...', send, () => giveUp.abort())
    if (!hasStored(answer, '0', true)) return void tellFailed(answer)
    toast('上传成功!', 'bottom')
    return answer
  } catch (failure) {
    if (!(failure instanceof RequestFailed || failure instanceof Unreadable)) throw failure
    const reason = whyNotSent(failure)
    if (reason) toast(reason)
    tellFailed()
    // no reason means no answer. The server may have the file all the same: `saving` then looks it up at the next try
    if (!reason) throw failure
  }
}
