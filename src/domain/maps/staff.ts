/** The staff categories by the layer that holds their marks. */
export const staffKinds = { zhuanye_items: '专业', shudi_items: '属地', quzhong_items: '群众' }
export type StaffKind = keyof typeof staffKinds
export function kindOf(positionId: unknown): StaffKind {
  if (String(positionId) === '20') return 'shudi_items'
  return String(positionId) === '30' ? 'quzhong_items' : 'zhuanye_items'
}
