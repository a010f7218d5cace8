import { context } from '@/core/context'
import type { LocalSpotFile, LocalSpotRecord } from '@/domain/local/spotRecords'

// For spot photo records only the addresses are known. The fields are taken from the requests of the online screens;
// the id and the time are those that the record got on the phone.

export const spotRecordPost = (record: LocalSpotRecord) => ({
  method: 'post' as const,
  url: '/offline/addOlvuPatRecord',
  params: {
    id: record.id,
    patOrg: record.pat_org,
    patUser: record.pat_user,
    patUserName: context.user.empName,
    patTimeStr: record.pat_time,
    patAddr: record.pat_addr,
    patTowerId: record.pat_tower_id,
    patTowerName: record.pat_tower_name,
    content: record.content,
    longitudeGps: record.longitude_gps,
    latitudeGps: record.latitude_gps,
    longitudeBaidu: record.longitude_baidu,
    latitudeBaidu: record.latitude_baidu,
    longitudeGb: record.longitude_gb,
    latitudeGb: record.latitude_gb,
    auditState: record.audit_state,
  },
})

export function spotFileUpload({ file_type, record_id: recordId, order_num: orderNum, play_time }: LocalSpotFile) {
  if (file_type === '1') {
    const fields = { type: 'lxssp', recordId, fileType: '1', orderNum }
    return { url: '/image/upload', fields, accepted: 'id' } as const
  }
  const fields = { userid: context.user.id, type: file_type, recordId, orderNum, playTime: play_time ?? 0 }
  return { url: '/offline/audioRecorderUpload', fields, accepted: 'id' } as const
}
export const spotCoverUpload = ({ video_id }: LocalSpotFile) => ({
  url: '/image/upload',
  fields: { type: 'spfm', recordId: video_id },
  accepted: 'unrefused' as const,
})
