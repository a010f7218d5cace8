import { alert, toast } from '@/core/feedback'
import { ok, tellNothing } from '@/core/http'
import { ask } from '@/core/screens'
import { wordsOf } from '@/kit/list/serverPage'
import { sending } from './service'
import { keepSignData } from './signData'

/** Each of them is the one signature screen; its title says who signs. */
const titles = {
  uavMaterialSign: '申请人签名',
  approvalSign: '审批人签名',
  uavQsSign: '领用人签名',
  bfSign: '申请人签名',
}

/**
 * Makes what has a record signed, and saves it with the signature in `signUrl`. True when the service has it. What it
 * refuses leads back to the form, with its words; a drawing whose answer got lost stays on the pad, for another try.
 * `known` is asked first, where it can be told that an earlier try has succeeded.
 */
export function signing(state: keyof typeof titles, memory?: { lost?: boolean }, known?: () => Promise<boolean>) {
  const send = sending('签名提交中,请稍候...', memory)
  return async function sign(operation: string, record: object) {
    async function store(signUrl: string) {
      try {
        if (await known?.()) return 'saved'
        const answer = await send(operation, { json: { ...record, signUrl } })
        if (!answer) return
        if (ok(answer, '0')) {
          if (state === 'bfSign') keepSignData(answer.t)
          return 'saved'
        }
        toast(wordsOf(answer) || '保存失败！', 'bottom')
        return 'refused'
      } catch (failure) {
        tellNothing(failure, () => toast('保存签名失败', 'bottom'))
      }
    }
    return (await ask(state, { title: titles[state], empty: () => alert('请先签名!', ''), store })) === 'saved'
  }
}
