import { alert, toast } from '@/core/feedback'
import { returnTo } from '@/core/screens'
import type { Signing } from '@/kit/signature/signing'
import { saveMaterialSign } from './assumed'
import { postSignature } from './dhysSign'

/** Signs the saved step of a damage appraisal, which hands it on. `key` is the record's id, a comma and its kind. */
export const materialSignCtrl = (key: string): Signing => ({
  title: '物资签名',
  empty: () => alert('请先签名!', ''),
  answer: () => returnTo('damageHandleList'),
  async store(base64Str) {
    if (!(await postSignature(saveMaterialSign(key, base64Str)))) return
    toast('保存签名成功!', 'bottom')
    return base64Str
  },
})
