import { alert, toast } from '@/core/feedback'
import { returnTo } from '@/core/screens'
import { keepEntered, stepTaken } from '@/kit/saving'
import type { Signing } from '@/kit/signature/signing'
import { saveMaterialSign } from './assumed'
import { notSigned, postSignature } from './dhysSign'
import { damageDetail } from './requests'

interface DamageSignParams {
  /** The appraisal's id, a comma and its kind. */
  item: string
  /** The step that is signed. */
  pFlag: string
}
/** Signs a step of a damage appraisal, and so hands it on. */
export function materialSignCtrl({ item: key, pFlag }: DamageSignParams): Signing {
  const leave = () => returnTo('damageHandleList')
  const send = keepEntered({}).saving({
    wait: '签名提交中,请稍候...',
    send: (base64Str: string) => postSignature(saveMaterialSign(key, base64Str)),
    lookUp: stepTaken({
      // a signature does not say which step it is for: sent again, it would count for the next step
      asksFirst: true,
      from: () => pFlag,
      async now() {
        const record = await damageDetail(key.split(',')[0])
        // only the user can sign his step
        return record && { record, at: record.pFlag, isOwn: true }
      },
    }),
    settled: () => toast('保存签名成功!', 'bottom'),
    leave,
  })
  return {
    title: '物资签名',
    whose: 'user',
    empty: () => alert('请先签名!', ''),
    store: async base64Str => void (await send(base64Str).catch(notSigned)),
  }
}
