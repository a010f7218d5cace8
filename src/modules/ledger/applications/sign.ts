import { context } from '@/core/context'
import { showToastTop, toast } from '@/core/feedback'
import { ok } from '@/core/http'
import { locals } from '@/core/locals'
import { back } from '@/core/screens'
import { held } from '../held'
import type { Signed } from './signature'

/** What is signed: a pending record of the user's, or, with a title alone, a form that is still open. */
export interface ToSign {
  title?: string
  objId?: string
  taskId?: string
  messageId?: string
}

export function signCtrl(item: ToSign = {}) {
  return {
    title: item.title || '签名',
    /** Stores the signature (a PNG image as base64); a form gets its path, a pending record has it from then on. */
    async save(image: string) {
      const { objId = '', taskId = '', messageId = '' } = item
      const json = { objId, taskId, messageId, userid: context.user.id, base64Str: `data:image/png;base64,${image}` }
      const answer = await held<string>('保存中...', { method: 'post', url: '/flowSign/signSave', json })
      if (!ok(answer, 0)) return showToastTop(answer.flag || '签名保存失败，请重试')
      const { remark } = locals.getObject<Signed>('flowData')
      if (objId) locals.remove('flowData')
      else locals.setObject('flowData', { imagePath: answer.t, remark } satisfies Signed)
      toast('签名成功！', 'middle')
      back()
    },
  }
}
