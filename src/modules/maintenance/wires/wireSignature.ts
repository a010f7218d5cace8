import { busy, showToastTop } from '@/core/feedback'
import { makeId } from '@/core/ids'
import { idIn, upload, whyNotSent } from '@/core/upload'
import { handSignature } from '@/domain/approvals/signatures'
import { isMe } from '@/kit/signature/whose'
import { wirePath } from './requests'

/** Stores a drawing as a photo of the wire; nothing where that failed, which the user has been told. */
async function storeAsPhoto(file: string) {
  const fields = { type: 'common', dirFile: 'jdxImg' }
  const what = { url: '/JxImage/upload', file, name: `${makeId()}.png`, mime: 'image/png', fields } as const
  try {
    return idIn(await busy('保存中...', () => upload({ ...what, accepted: 'id' })))
  } catch (failure) {
    const reason = whyNotSent(failure)
    if (reason) showToastTop(reason)
    return undefined
  }
}

/**
 * The signature of whoever stood at the wire; nothing when he gave up. A server may keep what comes as a signature for the
 * user who holds the phone, and put it under his next approval: so a colleague's goes up as a photo does.
 */
export async function wireSignature(title: string, name?: string) {
  const path = await handSignature(title, { name }, isMe(undefined, name) ? undefined : storeAsPhoto)
  return path && wirePath(path)
}
