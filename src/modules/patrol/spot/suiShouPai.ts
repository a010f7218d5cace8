import { goto } from '@/core/screens'
import { spokenTime } from '@/kit/dates/format'
import { weekStrip } from '@/kit/dates/weekStrip'
import { listScreen } from '@/kit/list/listScreen'
import { serverPage } from '@/kit/list/serverPage'
import { isAudited, plainDay, recordsOf, type SpotRecord } from '@/domain/spot/spotRecord'

/** The spot photos of one day, chosen on a strip of seven days that begins with today. */
export function suiShouPaiCtrl() {
  const week = weekStrip({ untilToday: true })
  return listScreen<SpotRecord>({
    title: '随手拍',
    period: week,
    pages: () => serverPage(1, { ...recordsOf(plainDay(week.day)), success: null }),
    empty: '这一天没有随手拍记录',
    renewsOnReturn: true,
    row: row => ({
      title: row.patTowerName || row.content || '随手拍',
      right: isAudited(row) ? '已审核' : '待审核',
      tone: isAudited(row) ? 'good' : 'warn',
      lines: [
        row.patTowerName && row.content,
        [row.patUserName, spokenTime(row.patTime), row.patWeather].filter(Boolean).join('　'),
        row.patAddr,
      ],
      withControls: true,
    }),
    open: ({ id }) => goto('suiShouPaiDetails', { item: id }),
    buttons: () => [
      { label: '拍照', look: 'main', icon: 'photograph', run: () => goto('suiShouPaiForUploadPic') },
      { label: '录音', look: 'main', icon: 'audio', run: () => goto('suiShouPaiForUploadVoice') },
      { label: '录像', look: 'main', icon: 'video-o', run: () => goto('suiShouPaiForUploadVideo') },
    ],
  })
}
