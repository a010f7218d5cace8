import { context } from '@/core/context'
import { busy, toast } from '@/core/feedback'
import { type Answer, ok, RequestFailed } from '@/core/http'
import { Unreadable, upload, whyNotSent } from '@/core/upload'
import type { FileRecord } from './requests'

/** Uploads a document of the user's own into a folder, says how it went, and answers what the server made of it. */
export async function sendDocument(file: string, datatypeId?: string) {
  const giveUp = new AbortController()
  const sending = () =>
    upload<Answer<FileRecord>>({
      url: '/dataCenter/dataCenterUpload',
      file,
      fields: { type: 'fileupload', userid: context.user.id, datatypeId },
      // a film may take as long as it takes
      timeout: 0,
      signal: giveUp.signal,
    })
  try {
    const answer = await busy('正在上传,请稍候...', Infinity, sending, () => giveUp.abort())
    if (ok(answer, '0')) {
      toast('上传成功!', 'bottom')
      return answer
    }
  } catch (failure) {
    if (!(failure instanceof RequestFailed || failure instanceof Unreadable)) throw failure
    const why = whyNotSent(failure)
    if (why) toast(why)
    toast('失败文件上传!', 'bottom')
    // without an answer the server may have it all the same: the next try looks it up
    if (!why) throw failure
    return
  }
  toast('失败文件上传!', 'bottom')
}
