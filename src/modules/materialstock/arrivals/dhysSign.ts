import { context } from '@/core/context'
import { alert, busy, loading, toast } from '@/core/feedback'
import { http, ok, type Request, tellNothing } from '@/core/http'
import { back, goHome } from '@/core/screens'
import type { Signing } from '@/kit/signature/signing'
import { infoDhys, isDepartmentHead, isMine } from './requests'

/** Who signs: "02" the inspector, "03" the department head. */
const urls = { '02': '/Material/dhysSignaSave', '03': '/Material/dhysSignaSave1' }
type Step = keyof typeof urls
/** A push message names the record alone. */
export interface ArrivalSignParams {
  item: { id: string; pFlag: Step } | string
}

/** Posts a signature; true when the server has taken it, else the user has been told. */
export async function postSignature(request: Omit<Request, 'method'>) {
  const sending = () => http({ method: 'post', timeout: 60_000, quiet: true, ...request })
  const answer = await busy('签名提交中,请稍候...', 60_000, sending).catch(failure =>
    tellNothing(failure, () => toast('保存签名失败', 'bottom')),
  )
  if (answer !== undefined && !ok(answer, 0)) toast('保存签名失败!', 'bottom')
  return ok(answer, 0)
}

/** The step that is the user's; a head who inspected the delivery himself signs as its inspector first. */
async function stepOf(id: string): Promise<Step | undefined> {
  const record = await infoDhys(id)
  if (!record) return void alert('提示!', '未找到该验收记录!')
  if (isMine(record) && (record.pFlag === '01' || !isDepartmentHead())) return '02'
  return isDepartmentHead() ? '03' : void alert('提示!', '请联系物资部门主管签名!')
}

export function dhysSignCtrl({ item }: ArrivalSignParams) {
  const pushed = typeof item === 'string'
  const leave = pushed ? goHome : back
  const signing: Signing = {
    title: '负责人签字',
    empty: () => alert('请先签名!', ''),
    answer: leave,
    async store(base64Str) {
      const step = pushed ? await loading(() => stepOf(item)) : item.pFlag
      const json = pushed ? { id: item, base64Str } : { approverId: context.user.id, id: item.id, base64Str }
      if (!step || !(await postSignature({ url: urls[step], json }))) return
      toast(pushed ? '保存成功!' : '保存签名成功!', 'bottom')
      return base64Str
    },
  }
  return { signing, leave }
}
