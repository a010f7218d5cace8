import { jxHttp, type Params } from '@/core/http'
import { hasStored, refusalText } from '@/core/refusals'
import { Unreadable, upload, UploadRefused } from '@/core/upload'

/** The cloud has answered, and has not taken the check. */
export class CheckRefused extends Error {}

/**
 * Tells the cloud where a tower really stands, with a picture while the phone has it. The caller deletes the picture.
 */
export async function sendCheck(fields: Params, file?: string, signal?: AbortSignal) {
  try {
    const what = { server: 'cloud', url: '/base/app/uploadCheckTowerImage', accepted: 'unrefused' } as const
    if (file) {
      await upload({ ...what, file, fields, signal })
      return
    }
  } catch (failure) {
    if (failure instanceof UploadRefused) throw new CheckRefused(failure.message)
    if (!(failure instanceof Unreadable)) throw failure
  }
  // there is no picture, or it cannot be read: the check goes without one, and must not name it
  const params = { ...fields, picUrl: fields.picUrl && '' }
  const answer = await jxHttp({ method: 'post', url: '/base/app/saveCheckTowerData', params, signal })
  if (!hasStored(answer, '0')) throw new CheckRefused(refusalText(answer))
}
