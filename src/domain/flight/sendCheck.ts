import { jxHttp, ok, type Params } from '@/core/http'
import { Unreadable, upload, UploadRefused } from '@/core/upload'

/** The cloud has answered, and has not taken the check. */
export class CheckRefused extends Error {}

/** Tells the cloud where a tower really stands, with its picture where the phone still has that. The picture stays. */
export async function sendCheck(fields: Params, picUrl?: string) {
  try {
    const what = { server: 'cloud', url: '/base/app/uploadCheckTowerImage', accepted: 'unrefused' } as const
    if (picUrl) return void (await upload({ ...what, file: picUrl, fields: { ...fields, picUrl } }))
  } catch (failure) {
    if (failure instanceof UploadRefused) throw new CheckRefused(failure.message)
    if (!(failure instanceof Unreadable)) throw failure
  }
  const params = { ...fields, picUrl: '' }
  if (!ok(await jxHttp({ method: 'post', url: '/base/app/saveCheckTowerData', params }), '0')) throw new CheckRefused()
}
