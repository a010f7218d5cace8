import { context } from '@/core/context'
import { alert, busy, toast } from '@/core/feedback'
import { http, ok, RequestFailed, tellFailed } from '@/core/http'
import { refusalText } from '@/core/refusals'
import type { Answers } from '@/core/screens'
import type { Signing } from '@/kit/signature/signing'
import type { Whose } from '@/kit/signature/whose'

export interface StepSigning extends Answers<string> {
  /** The record that is signed, or the step of a workflow. */
  item: { titleName: string }
  whose: Whose
  /** Without signal the form takes the picture itself, and sends it before its record: see `isPicture`. */
  keeps?: boolean
}

/** A message that asked for a signature, and the record it is about: the server files the picture there itself. */
interface SignatureRequest {
  id: string
  messageId?: string
}
interface Storing extends Pick<StepSigning, 'keeps'> {
  request?: SignatureRequest
}
/**
 * Sends the picture. Returns its path, which is empty for a `request`; nothing when it failed, which the user is told. A form
 * that `keeps` it gets the picture itself without signal.
 */
export async function storeSignature(base64Str: string, { request, keeps }: Storing = {}) {
  const url = request ? '/fenraDundian/saveSignaMes' : '/fenraDundian/getSignaImgPath'
  const json = { base64Str, userid: context.user.id, ...request }
  // a picture takes its time where the signal is weak
  const what = { method: 'post', url, json, timeout: 120_000, quiet: true } as const
  const answer = await busy('保存中...', () => http<string>(what)).catch(failure => {
    const isKept = keeps && failure instanceof RequestFailed && failure.status < 0
    return isKept ? base64Str : tellFailed(failure, () => alert('保存签名失败！', ''))
  })
  if (!answer || typeof answer === 'string') return answer || undefined
  if (request && answer.flag && !ok(answer, '0')) return void alert(answer.flag, '')
  const stored = ok(answer, '0') && (request || answer.t)
  if (!stored) return void alert('保存签名失败！', refusalText(answer))
  toast('签名成功！', 'middle')
  return request ? '' : answer.t
}

/** Whether a signature has not gone up yet. */
export const isPicture = (path: unknown) => String(path).startsWith('data:')

/** The signature under a record or for a step. The form that asked for it gets the path of the picture. */
export const stepSignature = ({ item, whose, keeps, answer }: StepSigning): Signing => ({
  title: '签名',
  whose,
  caption: item.titleName,
  empty: () => alert('提示', '签名不可为空！'),
  store: picture => storeSignature(picture, { keeps }),
  answer,
})
