import type { InboundRow } from './requests'

/** A scrap application that is approved, and whose items are not in the scrap store yet. */
export interface ScrapToStore {
  id: string
  mCode?: string
  applicantName?: string
  remark?: string
  materialBfInfoList?: { mdName?: string; materialName?: string }[]
}
/** Named after the list of repairs that wait for their inbound. */
export const getBfrkJl = { method: 'get', url: '/Material/getBfrkJl', timeout: 5000 } as const

/** How an item was found, among the members of its inbound record. The damage is named as an outbound names it. */
export const inboundCondition = ({ isDamaged, isDamagedRemark = '', sjSpecification = '', zyList }: InboundRow) => ({
  isDamaged,
  isDamagedRemark,
  sjSpecification,
  zyList,
})
