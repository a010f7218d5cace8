import { alert, toast } from '@/core/feedback'
import { returnTo } from '@/core/screens'
import { goneFrom } from '@/domain/material/answers'
import { byId } from '@/kit/draft/lookUps'
import { saving } from '@/kit/draft/saving'
import type { Signing } from '@/kit/signature/signing'
import { saveMaterialSign } from './assumed'
import { notSigned, postSignature } from './dhysSign'
import { waitingDamages } from './requests'

/** Signs a step of a damage appraisal, and so hands it on. `key` is the record's id, a comma and its kind. */
export function materialSignCtrl(key: string): Signing {
  const send = saving({
    wait: '签名提交中,请稍候...',
    send: (base64Str: string) => postSignature(saveMaterialSign(key, base64Str)),
    // only the user can sign his step: once that is done, the appraisal waits for somebody else
    lookUp: byId(() => goneFrom(waitingDamages(), key.split(',')[0])),
  })
  return {
    title: '物资签名',
    empty: () => alert('请先签名!', ''),
    answer: () => returnTo('damageHandleList'),
    async store(base64Str) {
      if (!(await send(base64Str).catch(notSigned))) return
      toast('保存签名成功!', 'bottom')
      return base64Str
    },
  }
}
