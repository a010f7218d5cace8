import { reactive } from 'vue'
import { alert } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { storeSignature } from '@/domain/approvals/stepSignature'
import type { Signing } from '@/kit/signature/signing'
import { type Opened, timeout } from './requests'

/** A message has asked the user for his signature under a guarding task. */
export function signaByMesCtrl({ item_yjDsTaskDetail: { id, messageId } }: Opened) {
  const signing = reactive<Signing>({
    title: '签名',
    whose: 'user',
    // a blank holds the place of the caption until `nameStep` has it, so that the pad below does not move
    caption: '\u00a0',
    empty: () => alert('提示', '签名不可为空！'),
    store: picture => storeSignature(picture, { request: { id, messageId } }),
  })
  async function nameStep() {
    const request = { method: 'post', url: '/fenraDundian/getDundianById', params: { id }, timeout } as const
    const answer = await http<{ actName?: string }>(request)
    if (ok(answer, '0')) signing.caption = answer.t?.actName || signing.caption
  }
  void nameStep()
  return signing
}
