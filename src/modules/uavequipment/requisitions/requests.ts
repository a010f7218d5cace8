import { groupByType, type ModelRecord, type TypeGroup } from '../common/groups'
import { post, recordOf } from '../common/service'
import { choseHc, choseType } from '../common/typeTree'
import type { Kind } from '../common/assumed'

/** A row of the user's requisitions. */
export interface Listed {
  id: string
  status: string
  applyNo?: string
  orderFlag?: string
  reason?: string
  lyDate?: string
  applicant?: string
  applyDept?: string
}
/** A requisition as the service holds it. */
export interface Requisition extends Partial<Listed> {
  remarks?: string
  signPath?: string
  applyType?: string
  currentUrl?: string
  overDate?: string
  modelList?: ModelRecord[]
  matVoList?: TypeGroup[]
}

/** Devices and consumables are asked for in the same way, by requests of their own. */
export const kinds = {
  device: { name: '设备', pick: choseType, save: 'saveApply', detail: 'getApplyDeatil', cancel: 'cancleApply' },
  consumable: { name: '耗材', pick: choseHc, save: 'saveHcApply', detail: 'getHcApplyDeatil', cancel: 'cancleHcApply' },
} as const satisfies Record<Kind, object>

export const getApplyNo = async () => (await post('getApplyNo')).params
export const requisitionOf = (kind: Kind, id: string) => recordOf<Requisition>(kinds[kind].detail, { id })
/** A saved requisition with its models under their types, to be edited. */
export async function savedRequisition(kind: Kind, id: string) {
  const saved = await (kind === 'device'
    ? requisitionOf(kind, id)
    : recordOf<Requisition>('hcApplyAgainDetail', { id }))
  return saved && { ...saved, groups: saved.matVoList ?? groupByType(saved.modelList ?? []) }
}
