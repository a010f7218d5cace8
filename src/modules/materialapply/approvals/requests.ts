import { context } from '@/core/context'
import { materialPage } from '@/domain/material/answers'
import type { Paper } from '../applications/papers'
import { inspectionPage, listRequest, scrapPage } from '../applications/requests'

/** The papers that wait for the user's decision, with those that he has decided. */
export const toDecide = {
  repairs(pageNo: number) {
    // only these two roles, the approvers of repairs, send an `operateType`
    const operateType = ['yjzzr', 'yjzfzr'].includes(context.user.roleEname ?? '') ? '01' : undefined
    return materialPage<Paper>(pageNo, listRequest('wxshlbList', { applicant: context.user.id, operateType }))
  },
  inspections: inspectionPage,
  scraps: (pageNo: number) => scrapPage(pageNo, 'bfshlbList', 8),
}
