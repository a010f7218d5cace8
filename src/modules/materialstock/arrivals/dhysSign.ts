import { shallowRef } from 'vue'
import { context } from '@/core/context'
import { alert, loading, toast } from '@/core/feedback'
import { http, type Request, tellFailed } from '@/core/http'
import { hasStored, withReason } from '@/core/refusals'
import { back, goHome, switchTo } from '@/core/screens'
import { keepEntered, stepTaken } from '@/kit/saving'
import { showsTheSame } from '@/kit/form'
import { orNothing, unlessLost } from '@/kit/load'
import type { Signing } from '@/kit/signature/signing'
import { type Arrival, infoDhys, isDepartmentHead, isMine, signedAs, summaryOf } from './requests'

/** "02" is the inspector, "03" the department head. `pFlag` is the record's state while it waits for him. */
const signers = {
  '02': { url: '/Material/dhysSignaSave', pFlag: '01', picture: 'signPath' },
  '03': { url: '/Material/dhysSignaSave1', pFlag: '02', picture: 'signPath1' },
} as const
type Signer = keyof typeof signers
/** A push message only gives the record's id; the record itself hands on what the user has `read` there. */
interface ArrivalSignParams {
  item: { id: string; pFlag: Signer; read?: Arrival } | string
}

/**
 * Posts a signature. Returns nothing when the server has refused it, which the user has been told, with a `hint` at what
 * he can do.
 */
export async function postSignature(request: Omit<Request, 'method'>, hint = '') {
  const answer = await http({ method: 'post', timeout: 60_000, quiet: true, ...request })
  return hasStored(answer, '0', true) || void toast(`${withReason('保存签名失败!', answer)}\n${hint}`.trim(), 'bottom')
}
/** Tells the user that a signature got no answer. It stays on the pad: the next tap looks up whether it arrived. */
export const notSigned = (failure: unknown) => tellFailed(failure, () => toast('保存签名失败', 'bottom'))

/** As whom the user signs. If he is both the inspector and the department head, he signs as the inspector first. */
async function signerOf(id: string): Promise<Signer | undefined> {
  const record = await infoDhys(id)
  if (!record) return void alert('提示!', '未找到该验收记录!')
  if (isMine(record) && (record.pFlag === '01' || !isDepartmentHead())) return '02'
  return isDepartmentHead() ? '03' : void alert('提示!', '请联系物资部门主管签名!')
}

export function dhysSignCtrl({ item }: ArrivalSignParams): Signing {
  const isPushed = typeof item === 'string'
  const id = isPushed ? item : item.id
  const leave = isPushed ? goHome : back
  /** What the user signs: he has read it in the details, or reads it above the pad. */
  const read = shallowRef(isPushed ? undefined : item.read)
  if (isPushed) void orNothing(infoDhys(id)).then(record => (read.value = record))
  /** The record right before the signature goes out, where the server gives it. */
  let now: Arrival | undefined
  /**
   * While the pad was open the inspector may have corrected the record, and signed it anew: it then waits for the head
   * as before, with other numbers. Or another head has signed. He goes to read that. Where the server does not give the
   * record, he signs what he has read.
   */
  async function isAsRead() {
    now = undefined
    const seen = read.value
    if (!seen) return true
    const isSame = await showsTheSame(
      () => signedAs(now ?? seen),
      async () => void (now = await unlessLost(infoDhys(id))),
    )
    if (!isSame && isPushed) switchTo('dhysInfo', { item: id })
    else if (!isSame) leave()
    return isSame
  }
  const send = keepEntered({}).saving({
    wait: '签名提交中,请稍候...',
    prepare: isAsRead,
    send: (as: Signer, base64Str: string) =>
      postSignature(
        {
          url: signers[as].url,
          json: isPushed ? { id, base64Str } : { approverId: context.user.id, id, base64Str },
        },
        as === '03' && (now ?? read.value)?.pFlag === '01' ? '请等检验员签名后再签' : '',
      ),
    lookUp: stepTaken({
      sent(as: Signer) {
        const { pFlag, picture } = signers[as]
        // where the user had signed before, the record is past his step already: only the picture tells
        return { as, replaced: read.value?.pFlag === pFlag ? undefined : read.value?.[picture] }
      },
      from: ({ as }) => signers[as].pFlag,
      async now({ as, replaced }) {
        const { pFlag, picture } = signers[as]
        const record = await infoDhys(id)
        const at = record && replaced && record[picture] === replaced ? pFlag : record?.pFlag
        // only its inspector signs as "02"; as "03" any of several department heads may have signed
        return record && { record, at, by: as === '02' ? record.operater?.id : undefined }
      },
    }),
    settled: () => toast(isPushed ? '保存成功!' : '保存签名成功!', 'bottom'),
    leave,
  })
  return {
    title: '负责人签字',
    whose: 'user',
    get caption() {
      return isPushed && read.value ? summaryOf(read.value) : undefined
    },
    replaces: !isPushed && !!item.read?.[signers[item.pFlag].picture],
    empty: () => alert('请先签名!', ''),
    async store(base64Str) {
      const as = isPushed ? await loading(() => signerOf(id)) : item.pFlag
      if (as) await send(as, base64Str).catch(notSigned)
      return undefined
    },
    leave,
  }
}
