import { context } from '@/core/context'
import type { LocalVisit, VisitFile } from '@/domain/local/visits'

/** What both uploads of visits send of a record. */
export const visitFields = (visit: LocalVisit) => ({
  buiid: visit.buiid,
  isoperated: visit.isoperated,
  opid: visit.opid,
  opusername: visit.opusername,
  opuserid: visit.opuserid,
  groupid: visit.groupid,
  dayTaskId: visit.day_task_id,
  lixian: visit.lixian,
  major: visit.major,
  opobjid: visit.opobjid,
  opobjname: visit.opobjname,
  intimeStr: visit.intime,
  outtimeStr: visit.outtime,
  opstatusStr: visit.opstatus,
  opType: visit.op_type,
  inWdGps: visit.in_wd_gps,
  inJdGps: visit.in_jd_gps,
  outWdGps: visit.out_wd_gps,
  outJdGps: visit.out_jd_gps,
})

/** What both uploads of visits send of a photo. */
export const photoFields = (file: VisitFile) => ({
  userid: context.user.id,
  groupid: context.user.office?.id,
  opid: file.opid,
  filedesc: file.filedesc ?? '',
  typeId: file.type_id || undefined,
  newPzFlag: file.tableid === '1' ? 1 : undefined,
  isdanger: file.isdanger || '0',
  lxxs: 1,
  fileremarkname: file.fileremarkname,
  scsj: file.scsj,
})
