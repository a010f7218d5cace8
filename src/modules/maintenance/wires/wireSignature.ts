import { busy, showToastTop } from '@/core/feedback'
import { makeId } from '@/core/ids'
import { withoutTelling } from '@/core/http'
import { idIn, upload, whyNotSent } from '@/core/upload'
import { handSignature } from '@/domain/approvals/signatures'
import { isMe } from '@/kit/signature/whose'
import { phone } from '@/plugins/phone'
import { isDrawing, wirePath } from './requests'

/** Stores a drawing as a photo of the wire; nothing where the server has refused it, which the user has been told. */
export async function storeAsPhoto(file: string) {
  const fields = { type: 'common', dirFile: 'jdxImg' }
  const what = { url: '/JxImage/upload', file, name: `${makeId()}.png`, mime: 'image/png', fields } as const
  try {
    return idIn(await busy('保存中...', () => upload({ ...what, accepted: 'id' })))
  } catch (failure) {
    const reason = whyNotSent(failure)
    // no answer, or a server at fault: nobody has refused it
    if (!reason) throw failure
    showToastTop(reason)
    return undefined
  }
}
/** Without signal the form keeps the drawing, and sends it before the record: its signer may be far away by then. */
const storeOrKeep = async (drawing: string) =>
  phone.isCutOff() ? drawing : withoutTelling(() => storeAsPhoto(drawing)).catch(() => drawing)

/**
 * The signature of whoever stood at the wire, as a path or still as a drawing; nothing when he gave up. A server may keep
 * what comes as a signature for the user who holds the phone, and put it under his next approval: so a colleague's goes up
 * as a photo does.
 */
export async function wireSignature(title: string, name?: string) {
  const isOwn = isMe(undefined, name) && !phone.isCutOff()
  const signed = await handSignature(title, { name }, isOwn ? undefined : storeOrKeep)
  return signed && (isDrawing(signed) ? signed : wirePath(signed))
}
