import { context } from '@/core/context'
import { confirm } from '@/core/feedback'

/**
 * Whether a paper names the user. Some name him by the id that he has on the cloud, which is known once a list has been
 * loaded: until then his name counts.
 */
export function isMe(id?: string, name?: string) {
  if (!id) return false
  const { user, cgUserId } = context
  if (id === user.id) return true
  return cgUserId ? id === cgUserId : !!name && name === user.empName
}

/**
 * Asked before a pad opens, or a step is taken, that a paper wants of this person. Where somebody else holds the phone,
 * he is asked whether that person does it himself: nobody signs for another. Without an id nobody can tell who it is.
 *
 *     if (await inPerson({ id: sheet.leaderId, name: sheet.leaderName })) await ask('sheetSign', { title })
 */
export const inPerson = async ({ id, name }: { id?: string; name?: string }, deed = '签名') =>
  !id || isMe(id, name) || confirm(deed, `由${name || '该步骤的负责人'}本人${deed}？`, { ok: '是本人', cancel: '不是' })
