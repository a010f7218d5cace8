import { context } from '@/core/context'
import { alert, busy, toast } from '@/core/feedback'
import { http, ok } from '@/core/http'
import type { Answers } from '@/core/screens'
import { wordsOf } from '@/kit/list/serverPage'
import type { Signing } from '@/kit/signature/signing'

export interface SignaParams extends Answers<string> {
  /** The name of the record that is signed. */
  item: { titleName: string }
}

async function store(base64Str: string) {
  const json = { base64Str, userid: context.user.id }
  const answer = await busy('保存中...', Infinity, () =>
    http<string>({ method: 'post', url: '/fenraDundian/getSignaImgPath', json, quiet: true }),
  ).catch(() => undefined)
  if (!answer || !ok(answer, '0')) return void alert('保存签名失败！', wordsOf(answer))
  toast('签名成功！', 'middle')
  return answer.t
}

/** The signature under a detection record; the form below is answered the path of its picture. */
export const signaDetectCtrl = ({ item, answer }: SignaParams): Signing => ({
  title: '签名',
  caption: item.titleName,
  empty: () => alert('提示', '签名不可为空！'),
  store,
  answer,
})
