import { goto } from '@/core/screens'
import { spokenTime } from '@/kit/dates/format'
import { weekStrip } from '@/kit/dates/weekStrip'
import { listScreen, serverPage } from '@/kit/list'
import { plainDay, recordsOf, type SpotRecord, stateOf } from '@/domain/spot/spotRecord'

/** Drawn here, as the icon font has no microphone. */
const microphone = `data:image/svg+xml,${encodeURIComponent(
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24" fill="none" stroke="#fff" stroke-width="2.2">
    <path d="M12 3a3 3 0 0 0-3 3v5a3 3 0 0 0 6 0V6a3 3 0 0 0-3-3ZM5 11a7 7 0 0 0 14 0M12 18v3" />
  </svg>`,
)}`

/** The spot photos of one day, chosen on a strip of seven days that begins with today. */
export function suiShouPaiCtrl() {
  const week = weekStrip({ past: true })
  return listScreen<SpotRecord>({
    title: '随手拍',
    period: week,
    pages: () => serverPage(1, { ...recordsOf(plainDay(week.day)), success: null }),
    empty: '这一天没有随手拍记录',
    row(record) {
      const [right, tone] = stateOf(record)
      return {
        title: record.patTowerName || record.content || '随手拍',
        right,
        tone,
        lines: [
          record.patTowerName && record.content,
          [record.patUserName, spokenTime(record.patTime), record.patWeather].filter(Boolean).join('　'),
          record.patAddr,
        ],
        withControls: true,
      }
    },
    open: ({ id }) => goto('suiShouPaiDetails', { item: id }),
    buttons: () => [
      { label: '拍照', look: 'main', icon: 'photograph', run: () => goto('suiShouPaiForUploadPic') },
      { label: '录音', look: 'main', icon: microphone, run: () => goto('suiShouPaiForUploadVoice') },
      { label: '录像', look: 'main', icon: 'video-o', run: () => goto('suiShouPaiForUploadVideo') },
    ],
  })
}
