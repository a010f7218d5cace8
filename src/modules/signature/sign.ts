import { context } from '@/core/context'
import { busy, showToastTop, toast } from '@/core/feedback'
import { http, ok } from '@/core/http'
import type { Answers } from '@/core/screens'
import type { Signing } from '@/kit/signature/signing'
import type { Whose } from '@/kit/signature/whose'

export interface SignParams extends Answers<string> {
  /** What is signed: a pending record of the user's, or, with a title alone, a form that is still open. */
  item?: { title?: string; objId?: string; taskId?: string; messageId?: string }
  /** Lists and messages open a pending record by its `item` alone: it waits for the user himself. */
  whose: Whose
  /** In place of the workflows' own request. */
  store?: Signing['store']
}

async function signSave(item: NonNullable<SignParams['item']>, base64Str: string) {
  const { objId = '', taskId = '', messageId = '' } = item
  const json = { objId, taskId, messageId, userid: context.user.id, base64Str }
  const what = { method: 'post', url: '/flowSign/signSave', json, timeout: 60_000 } as const
  const saved = await busy('保存中...', () => http<string>(what))
  // a form needs the path of the stored picture
  const isStored = objId || saved.t
  if (!ok(saved, 0) || !isStored) return void showToastTop(saved.flag || '签名保存失败，请重试')
  toast('签名成功！', 'middle')
  return saved.t ?? ''
}

/** The signature screen of the workflows. A form gets the picture's path; the server adds it to a pending record. */
export const signCtrl = ({
  item = {},
  whose = 'user',
  store = drawing => signSave(item, drawing),
  answer,
}: SignParams): Signing => ({
  title: '手写签名',
  whose,
  caption: item.title,
  answer,
  store,
})
