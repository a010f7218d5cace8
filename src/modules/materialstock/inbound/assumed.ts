import type { InboundRow } from './requests'

/** A scrap application that is approved, and whose items are not in the scrap store yet. */
export interface ScrapToStore {
  id: string
  mCode?: string
  applicantName?: string
  remark?: string
  materialBfInfoList?: { mdName?: string; materialName?: string }[]
}
/** Named after `getWxrkJl`, which lists the repairs that wait for their inbound. */
export const getBfrkJl = { method: 'get', url: '/Material/getBfrkJl', timeout: 5000 } as const

/**
 * The members of an inbound record that say how the item was found. Those for damage are named as in an outbound.
 */
export const inboundCondition = ({ isDamaged, isDamagedRemark = '', sjSpecification = '', zyList }: InboundRow) => ({
  isDamaged,
  isDamagedRemark,
  sjSpecification,
  zyList,
})
