import { kindName } from '@/domain/danger/dangerRecord'
import { gradeNamed } from '@/domain/danger/grades'
import type { KeptDanger } from '@/domain/offlineReport/keptDangers'
import { keptFiles } from '@/domain/offlineReport/keptFiles'

/** A problem as it lies on the phone, until the server has all of it. */
export function defectsDetail_offlineCtrl(item: KeptDanger) {
  const facts = [
    ['杆塔', item.towerName],
    ['发现时间', item.startTimeStr],
    ['上报等级', gradeNamed(item.gradeStr)],
    ['详细分类', item.defectTypeStr],
    ['输电设施', item.sdssStr],
    ['设备类型', item.SBLXSTR],
    ['设备', item.SDSBSTR],
    ['设备部件', item.sbbjStr],
    ['风险类型', item.fxlxStr],
    ['风险表象', item.fxbxStr],
    ['描述', item.recordRemarks],
    ['状态', item.posted ? '记录已上传，照片或语音尚未传完' : '保存在手机上，尚未上传', 'warn'],
  ] as const
  return { title: `${kindName(item.dangerRecordType)}详情`, facts, ...keptFiles(item.id) }
}
