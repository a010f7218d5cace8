import { pick } from '@/core/feedback'
import { previewsOfScreen } from '@/core/previews'
import { goto, gotoDetail } from '@/core/screens'
import { type LocalSpotFile, type LocalSpotRecord, spotFiles, spotRecordsOn } from '@/domain/local/spotRecords'
import type { SpotRecord } from '@/domain/spot/spotRecord'
import { weekStrip } from '@/kit/dates/weekStrip'
import { listScreen } from '@/kit/list'
import { previewOf } from '@/plugins/files'

type Entry = LocalSpotRecord & Pick<SpotRecord, 'photolists'>

const ways = [
  { label: '拍照', state: 'suiShouPaiForUploadPic_offline' },
  { label: '文字', state: 'suiShouPaiForUploadText_offline' },
  { label: '录音', state: 'suiShouPaiForUploadVoice_offline' },
  { label: '录像', state: 'suiShouPaiForUploadVideo_offline' },
] as const
async function add() {
  const way = await pick('随手拍', ways, ({ label }) => label)
  if (way) goto(way.state)
}

/** The spot photos that lie on the phone, a day at a time. */
export function suiShouPai_offlineCtrl() {
  const week = weekStrip({ padded: true, past: true })
  const held = previewsOfScreen()
  const playable = async (file: LocalSpotFile) => ({
    fileType: file.file_type ?? '1',
    playTime: file.play_time,
    filePath: held(await previewOf(file.file_path)),
    picPath: held(await previewOf(file.pic_path)),
  })
  async function withFiles(record: LocalSpotRecord): Promise<Entry> {
    const files = await spotFiles.all({ record_id: record.id })
    return { ...record, photolists: await Promise.all(files.map(playable)) }
  }
  return listScreen<Entry>({
    title: '随手拍（离线）',
    period: week,
    pages: async () => Promise.all((await spotRecordsOn(week.day)).map(withFiles)),
    empty: '这一天没有离线随手拍记录',
    row: row => ({
      title: row.pat_tower_name || row.content || '随手拍',
      right: row.pat_time?.slice(11, 16),
      lines: [row.pat_tower_name && row.content, row.pat_addr],
    }),
    // a record that is on the server stays in this list until its last file is there too
    actions: row => [
      !!row.posted && { label: '查看已上传的记录', run: () => gotoDetail('suiShouPaiDetails_offline', row.id) },
    ],
    buttons: () => [{ label: '添加', look: 'main', icon: 'plus', run: add }],
  })
}
