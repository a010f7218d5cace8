import { context } from '@/core/context'
import { busy, toast } from '@/core/feedback'
import { http, type Params, tellRefused } from '@/core/http'
import { refusalText } from '@/core/refusals'
import { counted, type PageRequest, serverPage } from '@/kit/list'

/** One kind of detection that is due at one tower, or soon will be. */
export interface Warning {
  id: string
  /** The code of the kind of detection. */
  xmCode: string
  /** The name of that kind. */
  periodName?: string
  towerid: string
  towerNo?: string
  lineId?: string
  lineName?: string
  voltageGrade?: string
  /** The station that the tower belongs to. */
  deptId?: string
  /** The day on which it is due. */
  periodyear?: string
  /** "0" until the warning has been ignored or dispatched. */
  ifGenerateTask?: string | number
}
export const isOpen = (warning: Warning) => String(warning.ifGenerateTask) === '0'

interface PageOptions extends Pick<PageRequest<Warning>, 'took'> {
  size?: number
}
export const warningsPage = (pageNo: number, params: Params, { took, size = 8 }: PageOptions = {}) =>
  serverPage<Warning>(pageNo, {
    method: 'post',
    url: '/olvuDetectionWarn/listForOlvuDetectionWarn',
    params,
    timeout: 15_000,
    success: '0',
    paging: counted(size),
    took,
    refused: ({ flag = '' }) => pageNo === 1 && tellRefused(() => toast(flag, 'middle')),
  })

/** Ignores warnings for a reason. The answer has no status, so what the server says is returned. */
export async function ignoreYj(warnings: Warning[], reason: string) {
  const params = { userId: context.user.id, chooseIds: warnings.map(({ id }) => id).join(','), reason }
  const answer = await busy('处理中...', () =>
    http<string | undefined>({ method: 'post', url: '/olvuDetectionWarn/ignoreYj', params }),
  )
  return answer.t || refusalText(answer)
}
