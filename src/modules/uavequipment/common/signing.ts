import { alert, toast } from '@/core/feedback'
import type { Answer } from '@/core/http'
import { hasStored, refusalText } from '@/core/refusals'
import { ask } from '@/core/screens'
import { sendRecord, tellingFailure } from './service'
import { keepSignData } from './signData'

/** The states that open the signature screen, and the title that each gives it. */
const titles = {
  uavMaterialSign: '申请人签名',
  approvalSign: '审批人签名',
  uavQsSign: '领用人签名',
  bfSign: '申请人签名',
}
export const signingWait = '签名提交中,请稍候...'

/** Sends a record with its signature; a refusal is said, and a failure. True when the service has it. */
export const storeSigned = (operation: string, record: object) =>
  tellingFailure(
    async () => {
      const answer = await sendRecord(operation, { json: record })
      const saved = hasStored(answer, '0', true)
      if (!saved) toast(refusalText(answer) || '保存失败！', 'bottom')
      else if (operation === 'bfSignSave') keepSignData((answer as Answer).t)
      return saved
    },
    () => toast('保存签名失败', 'bottom'),
  )

/**
 * Lets the user sign, and saves the record with the drawing. The pad closes first: the form below shows what becomes of
 * both. Returns what `save` does.
 */
export async function signAndSave(state: keyof typeof titles, save: (signUrl: string) => Promise<unknown>) {
  const empty = () => alert('请先签名!', '')
  const signUrl = await ask(state, { title: titles[state], whose: 'user', empty })
  return signUrl ? save(signUrl) : undefined
}
