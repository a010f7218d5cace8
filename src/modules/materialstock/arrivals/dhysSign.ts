import { context } from '@/core/context'
import { alert, loading, toast } from '@/core/feedback'
import { http, ok, type Request, tellFailed } from '@/core/http'
import { back, goHome } from '@/core/screens'
import { stepTaken } from '@/kit/draft/lookUps'
import { saving } from '@/kit/draft/saving'
import type { Signing } from '@/kit/signature/signing'
import { infoDhys, isDepartmentHead, isMine } from './requests'

/** Who signs, "02" the inspector or "03" the department head, and the state in which the record waits for him. */
const signers = {
  '02': { url: '/Material/dhysSignaSave', from: '01' },
  '03': { url: '/Material/dhysSignaSave1', from: '02' },
}
type Signer = keyof typeof signers
/** A push message names the record alone. */
export interface ArrivalSignParams {
  item: { id: string; pFlag: Signer } | string
}

/** Posts a signature; false when the server has refused it, which the user has been told. */
export async function postSignature(request: Omit<Request, 'method'>) {
  const answer = await http({ method: 'post', timeout: 60_000, quiet: true, ...request })
  return ok(answer, 0) || void toast('保存签名失败!', 'bottom')
}
/** For a signature that got no answer: it stays on the pad, and the next tap looks what has become of it. */
export const notSigned = (failure: unknown) => tellFailed(failure, () => toast('保存签名失败', 'bottom'))

/**
 * As whom the user signs now. A department head who has inspected the delivery himself signs as its inspector first.
 */
async function signerOf(id: string): Promise<Signer | undefined> {
  const record = await infoDhys(id)
  if (!record) return void alert('提示!', '未找到该验收记录!')
  if (isMine(record) && (record.pFlag === '01' || !isDepartmentHead())) return '02'
  return isDepartmentHead() ? '03' : void alert('提示!', '请联系物资部门主管签名!')
}

export function dhysSignCtrl({ item }: ArrivalSignParams) {
  const pushed = typeof item === 'string'
  const id = pushed ? item : item.id
  const leave = pushed ? goHome : back
  let signer: Signer | undefined
  const send = saving({
    wait: '签名提交中,请稍候...',
    about: (as: Signer) => as,
    send: (as: Signer, base64Str: string) =>
      postSignature({
        url: signers[as].url,
        json: pushed ? { id, base64Str } : { approverId: context.user.id, id, base64Str },
      }),
    lookUp: stepTaken({
      from: () => signers[signer!].from,
      async now() {
        const record = await infoDhys(id)
        // an inspection is signed by its inspector alone, but there may be several heads
        return record && { record, at: record.pFlag, by: signer === '02' ? record.operater?.id : undefined }
      },
      leave,
    }),
  })
  const signing: Signing = {
    title: '负责人签字',
    empty: () => alert('请先签名!', ''),
    answer: leave,
    async store(base64Str) {
      signer = pushed ? await loading(() => signerOf(id)) : item.pFlag
      if (!signer || !(await send(signer, base64Str).catch(notSigned))) return
      toast(pushed ? '保存成功!' : '保存签名成功!', 'bottom')
      return base64Str
    },
  }
  return { signing, leave }
}
