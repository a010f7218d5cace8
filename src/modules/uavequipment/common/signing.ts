import { alert, toast } from '@/core/feedback'
import { type Answer, tellFailed } from '@/core/http'
import { hasStored, refusalText } from '@/core/refusals'
import { ask } from '@/core/screens'
import { sendRecord } from './service'
import { keepSignData } from './signData'

/** The states that open the signature screen, and the title that each gives it. */
const titles = {
  uavMaterialSign: '申请人签名',
  approvalSign: '审批人签名',
  uavQsSign: '领用人签名',
  bfSign: '申请人签名',
}
export const signingWait = '签名提交中,请稍候...'

/** Sends a record with its signature; a refusal is said. True when the service has it. */
export async function storeSigned(operation: string, record: object) {
  const answer = await sendRecord(operation, { json: record })
  const saved = hasStored(answer, '0', true)
  if (!saved) toast(refusalText(answer) || '保存失败！', 'bottom')
  else if (operation === 'bfSignSave') keepSignData((answer as Answer).t)
  return saved
}

/**
 * Lets the user sign, and saves the record with the drawing. True when the service has it. If the service refuses, the
 * user is back in the form. If the answer gets lost, the drawing stays on the pad for another try.
 */
export async function signAndSave(state: keyof typeof titles, save: (signUrl: string) => Promise<unknown>) {
  async function store(signUrl: string) {
    try {
      return (await save(signUrl)) ? 'saved' : 'refused'
    } catch (failure) {
      tellFailed(failure, () => toast('保存签名失败', 'bottom'))
    }
  }
  const empty = () => alert('请先签名!', '')
  return (await ask(state, { title: titles[state], whose: 'user', empty, store })) === 'saved'
}
