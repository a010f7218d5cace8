import { kindName } from '@/domain/danger/dangerRecord'
import { dangerFiles } from '@/domain/local/dangers'
import type { KeptDanger } from '@/domain/offlineReport/keptDangers'
import { loadOnce } from '@/kit/load/loadOnce'
import { onPhone } from '@/kit/photos/destinations'
import { photoList } from '@/kit/photos/photoList'
import { barWidth, voiceNotes } from '@/kit/voice/voiceNotes'

/** A problem as it lies on the phone, until the server has all of it. */
export function defectsDetail_offlineCtrl(item: KeptDanger) {
  const photos = photoList({ to: onPhone() })
  const voices = voiceNotes({ to: onPhone() })
  const loading = loadOnce(async () => {
    const pictures = await dangerFiles.all({ record_id: item.id, type: '1' })
    const notes = await dangerFiles.all({ record_id: item.id, type: '2' })
    await photos.showStored(pictures.map(({ filepath = '' }) => ({ file: filepath })))
    await voices.showStored(
      notes.map(({ filepath = '', millisecond }) => {
        const seconds = Number(millisecond) || 0
        return { file: filepath, seconds, width: barWidth(seconds, 'hold') }
      }),
    )
  })
  const facts = [
    ['杆塔', item.towerName],
    ['发现时间', item.startTimeStr],
    ['上报等级', item.gradeStr],
    ['详细分类', item.defectTypeStr],
    ['输电设施', item.sdssStr],
    ['设备类型', item.SBLXSTR],
    ['设备', item.SDSBSTR],
    ['设备部件', item.sbbjStr],
    ['风险类型', item.fxlxStr],
    ['风险表象', item.fxbxStr],
    ['描述', item.recordRemarks],
    ['状态', item.posted ? '记录已上传，照片或语音尚未传完' : '保存在手机上，尚未上传'],
  ] as const
  return { title: `${kindName(item.dangerRecordType)}详情`, facts, photos, voices, loading }
}
