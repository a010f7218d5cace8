import { context } from '@/core/context'
import { goto } from '@/core/screens'
import { periodFilter } from '@/kit/filter/periodFilter'
import { pagedList } from '@/kit/list/pagedList'
import { channelRecords, type ChannelRecord } from './channel'

/** The channel patrols of a period, of everybody or of one person. */
export function tongdaoXunshiJiluListCtrl() {
  const filter = periodFilter([{ key: 'opusername', label: '巡视人' }], () => list.refresh())
  const list = pagedList<ChannelRecord>(async () => {
    const { firstDateStr, endDateStr, opusername } = filter.params() as Record<string, string>
    return { rows: await channelRecords(firstDateStr, endDateStr, opusername), more: false }
  })
  /** Somebody else's record is only looked at. */
  function gotoDetail(record: ChannelRecord) {
    if (record.opuserid !== context.user.id) record.activeFlag = 0
    goto('qianDao_tdkh', { tongdaoItem: record })
  }
  return { filter, list, gotoDetail }
}
