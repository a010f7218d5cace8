import { alert, toast } from '@/core/feedback'
import { type Answer, RequestFailed } from '@/core/http'
import { hasStored, refusalText } from '@/core/refusals'
import { ask, back, currentScreen } from '@/core/screens'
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

/** What follows a signed record begins in its form: the pad closes. */
export function closePad() {
  if (currentScreen() in titles) back()
}
/**
 * Lets the user sign, and saves the record with the drawing. After a refusal he is back in the form. Where no answer comes,
 * the drawing stays on the pad for another try, and the form below stands still.
 */
export async function signAndSave(state: keyof typeof titles, save: (signUrl: string) => Promise<unknown>) {
  async function store(signUrl: string) {
    try {
      await save(signUrl)
      return 'answered'
    } catch (failure) {
      // which the user has been told
      if (!(failure instanceof RequestFailed)) throw failure
    }
  }
  await ask(state, { title: titles[state], whose: 'user', empty: () => alert('请先签名!', ''), store })
}
