import { context } from '@/core/context'
import { confirm } from '@/core/feedback'

/**
 * Whose signature a pad takes: the user's own; that of a person whom the paper names, or only by his role; or of nobody
 * in particular, as where any of a crew may sign.
 */
export type Whose = 'user' | 'anyone' | { id?: string; name: string | undefined }

/**
 * Whether a paper names the user. Some name him by the id that he has on the cloud, which is known once a list has been
 * loaded: until then his name counts, and also where a paper has no id.
 */
export function isMe(id?: string, name?: string) {
  const { user, cgUserId } = context
  if (id && id === user.id) return true
  return id && cgUserId ? id === cgUserId : !!name && name === user.empName
}

/** What the pad calls its signer; nothing where that may be anyone. */
export const signerName = (whose: Whose) =>
  typeof whose === 'object' ? whose.name : { user: context.user.empName, anyone: undefined }[whose]
/**
 * Asked by the pad before anything is drawn on it: where somebody else holds the phone, whether the signer does it
 * himself, as nobody signs for another; and where it `replaces` a stored signature, whether that is meant.
 */
export function maySign(whose: Whose, replaces = false) {
  const emphasis = replaces ? '已有签名，重签后原签名不再保留。' : undefined
  const isNamed = typeof whose === 'object' && !!(whose.id || whose.name)
  if (isNamed && !isMe(whose.id, whose.name))
    return confirm('请签名', `由${whose.name || '该步骤的负责人'}本人签名？`, {
      emphasis,
      ok: '是本人',
      cancel: '不是',
    })
  return !emphasis || confirm('请签名', '是否重新签名？', { emphasis, ok: '重签' })
}
