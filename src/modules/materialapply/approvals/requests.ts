import { context } from '@/core/context'
import { materialPage } from '@/domain/material/answers'
import { inspections } from '../applications/indexes'
import { listed, type Paper, scrapPage } from '../applications/papers'

/** The papers that wait for the user's decision, with those that he has decided. */
export const toDecide = {
  repairs(pageNo: number) {
    const operateType = ['yjzzr', 'yjzfzr'].includes(context.user.roleEname ?? '') ? '01' : undefined
    return materialPage<Paper>(pageNo, listed('wxshlbList', { applicant: context.user.id, operateType }))
  },
  inspections,
  scraps: (pageNo: number) => scrapPage(pageNo, 'bfshlbList', 8),
}
