import type { MaterialRecord } from '@/domain/material/labels'

/** How an item is to leave the store: only as a whole, in whatever way it can, or only by sub-materials. */
export type Leaving = 'whole' | 'any' | 'split'

function stateRefusal({ useFlag, sType, checkFlag }: MaterialRecord, leaving: Leaving) {
  if (useFlag !== '06') return useFlag === '02' ? '该物资已报废' : '该物资已出库'
  if (leaving === 'whole' && sType === '02') return '该物资为子物资,请使用子物资出库'
  if (checkFlag === '02') return '该物资处于申请审批中'
}

/** Why a scanned item may not leave the store; nothing when it may. */
export function outboundRefusals(record: MaterialRecord, leaving: Leaving) {
  const refusals: string[] = []
  const ofState = stateRefusal(record, leaving)
  if (ofState) refusals.push(ofState)
  const hasSubs = Number(record.materialNum) > 1
  if (leaving === 'split' && !hasSubs) refusals.push('该物资非子物资或子物资数量不足')
  return refusals
}
