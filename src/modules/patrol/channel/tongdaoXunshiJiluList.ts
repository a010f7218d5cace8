/*
 * Builds the list screen of patrol records: the period and person from the filter become the
 * request, the records that come back become rows, and a tap opens the patrol page with the tapped
 * record.
 */
import { context } from '@/core/context'
import { goto } from '@/core/screens'
import { spokenTime } from '@/kit/dates/format'
import { periodFilter } from '@/kit/filter/periodFilter'
import { listScreen, serverPage } from '@/kit/list'
import { channelRecords, type ChannelRecord } from './channel'
import { menuOfBottom_tdxsCtrl } from './menuOfBottom_tdxs'

/** The channel patrols of a period, of everybody or of one person. */
export const tongdaoXunshiJiluListCtrl = () =>
  listScreen<ChannelRecord>({
    title: '通道巡视记录',
    filter: periodFilter([{ key: 'opusername', label: '巡视人' }]),
    pages({ conditions }) {
      const { firstDateStr, endDateStr, opusername } = conditions as Record<string, string>
      return serverPage(1, { ...channelRecords(firstDateStr, endDateStr, opusername), success: null })
    },
    empty: '这段时间没有巡视记录',
    // A record without a check-in time gives a falsy first line, not a label with nothing behind
    // it.
    row: row => ({
      title: row.name,
      right: row.opusername,
      lines: [row.intime && `签到时间：${spokenTime(row.intime)}`, row.inXxdz],
    }),
    // The flag must be set before `goto`: the patrol page reads it once, while it is set up.
    open(record) {
      // somebody else's record is only looked at
      if (record.opuserid !== context.user.id) record.activeFlag = 0
      goto('qianDao_tdkh', { tongdaoItem: record })
    },
    strip: menuOfBottom_tdxsCtrl(),
  })
