import type { MaterialRecord } from '@/domain/material/labels'

/** How an item is to leave: whole against an application, in any way that it allows, or by sub-materials. */
export type Leaving = 'whole' | 'any' | 'split'

function stateRefusal({ useFlag, sType, checkFlag }: MaterialRecord, leaving: Leaving) {
  if (useFlag !== '06') return useFlag === '02' ? '该物资已报废' : '该物资已出库'
  if (leaving === 'whole' && sType === '02') return '该物资为子物资,请使用子物资出库'
  if (checkFlag === '02') return '该物资处于申请审批中'
}

/** Why a scanned item may not leave the store; nothing when it may. */
export function outboundRefusals(record: MaterialRecord, leaving: Leaving) {
  const unsplit = leaving === 'split' && !(Number(record.materialNum) > 1)
  return [stateRefusal(record, leaving) ?? [], unsplit ? '该物资非子物资或子物资数量不足' : []].flat()
}
