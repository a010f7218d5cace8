import type { Degrees } from '@/domain/towers/records'

/** Somebody of the field staff with the last fix, if there is one. */
export interface Staff {
  id: string
  empName: string
  mobileNumber?: string
  positionId?: string | number
  positionName?: string
  political?: string
  /** 0 professional, 1 local, 2 public. */
  userType?: string | number
  company?: { id?: string; officeId?: string }
  /** The company, as the province's list names it. */
  groupId?: string
  /** Time and address of the fix. */
  dwsj?: string
  xxdz?: string
  lontitude?: Degrees
  latitude?: Degrees
  photo?: string
}

/** The staff categories by the layer that holds their marks. */
export const staffKinds = { zhuanye_items: '专业', shudi_items: '属地', quzhong_items: '群众' }
export type StaffKind = keyof typeof staffKinds
export function staffKindOf(positionId: unknown): StaffKind {
  if (String(positionId) === '20') return 'shudi_items'
  return String(positionId) === '30' ? 'quzhong_items' : 'zhuanye_items'
}
