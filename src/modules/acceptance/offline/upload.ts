import { context } from '@/core/context'
import { decodedTwice } from '@/core/decodedTwice'
import { showToastTop } from '@/core/feedback'
import { ok } from '@/core/http'
import { whyNotSent } from '@/core/upload'
import { keptYsDefects, removeYsDefects } from '@/domain/local/acceptance'
import {
  type DangerFile,
  dangerFiles,
  type LocalDanger,
  markDangerFileSent,
  markDangerPosted,
} from '@/domain/local/dangers'
import { goOn, tellRefusal } from '@/domain/offlineUpload/problems'
import { type FileStep, tellFileRefused, type Trouble } from '@/kit/upload/sending'
import { type Job, type Sending, uploadRun } from '@/kit/upload/uploadRun'
import { filesOf, findDefect } from '../defects/requests'

const orEmpty = (fields: Record<string, string | number | undefined>) =>
  Object.fromEntries(Object.entries(fields).map(([name, value]) => [name, value ?? '']))

function fileStep({ id, filepath = '', ...file }: DangerFile, defect: LocalDanger): FileStep {
  return {
    id,
    file: filepath,
    url: '/lineReYs/uploadYsDangerImages',
    fields: orEmpty({
      id,
      takeTime: defect.startTimeStr,
      voiceLength: file.millisecond,
      type: file.type,
      lineName: defect.recordLineName,
      towerNo: defect.towerNo,
      partname: defect.SBBJSTR,
      orderNum: file.order_num,
      userid: context.user.id,
      recordId: file.record_id,
      show: file.show,
      fileName: filepath.split('/').pop(),
    }),
    listed: filesOf(defect.id),
    accepted: 'record',
    strikeOff: () => markDangerFileSent(id),
    failed(trouble, failure) {
      if (trouble === 'refused') tellFileRefused(failure)
      else if (trouble !== 'cancelled') showToastTop(whyNotSent(failure) ?? '上传失败，请检查网络是否连接！')
      return goOn(trouble)
    },
  }
}

/** If the server cannot say, the defect is sent again: better twice than never. */
async function isStored(id: string) {
  return !!(await findDefect(id, { quiet: true })).rows?.length
}
function failed(trouble: Trouble, failure: unknown) {
  tellRefusal(trouble, failure)
  return goOn(trouble)
}
function uploadYsDangerRecod(defect: LocalDanger, run: Sending) {
  const { id, recordTower, recordLine, qxlb, qxlbstr, sdssstr, recordJdGps, recordWdGps, startTimeStr, guage } = defect
  const { SDSS: sdss, SDSB: sdsb, SBBJ: sbbj, FXLX: fxlx, FXBX: fxbx } = defect
  const { SDSBSTR: sdsbstr, SBBJSTR: sbbjstr, FXLXSTR: fxlxstr, FXBXSTR: fxbxstr } = defect
  const parts = { sdss, sdsb, sbbj, fxlx, fxbx, qxlb, sdsbstr, sbbjstr, fxlxstr, fxbxstr, qxlbstr, sdssstr }
  const place = { recordTower, recordLine, recordJdGps, recordWdGps }
  const params = orEmpty({
    id,
    ...place,
    ...parts,
    ...decodedTwice({ recordFinishRemarks: defect.recordFinishRemarks }),
    recordUserId: context.user.id,
    recordUnitId: context.user.office?.id,
    current: context.user.id,
    startTimeStr,
    dangerRecordType: '2',
    acceptFlag: defect.accept_flag,
    guage,
    dangerArea: defect.danger_area,
    defectType: defect.defect_type,
  })
  return run.post({
    id,
    request: { method: 'post', url: '/lineReYs/saveOfflineDanger', params },
    accepted: answer => ok(answer, '0'),
    lookUp: () => isStored(id),
    strikeOff: () => markDangerPosted(id),
    failed,
  })
}

/** Sends the files first: a reviewer never finds a defect without its photos. */
async function send(id: string, run: Sending) {
  const [defect] = await keptYsDefects({ id })
  if (!defect || defect.posted) return true
  const unsentFiles = await dangerFiles.all({ record_id: id, sent: null })
  const steps = unsentFiles.map(file => fileStep(file, defect))
  return (await run.files('文件数量', steps)) && uploadYsDangerRecod(defect, run)
}

/**
 * Sends the defects one by one. They leave the phone together, when the server has the last. A change that was begun and did
 * not go up with them stays, to be compared with what has.
 */
export async function uploadDefects(chosen: LocalDanger[]) {
  const ids = chosen.map(defect => defect.id)
  const jobs = ids.map((id): Job => ({ id, send: run => send(id, run) }))
  if (!(await uploadRun({ jobs, heading: (place, of) => `正在上传第${place}/${of}条缺陷数据` }))) return false
  await removeYsDefects(ids)
  showToastTop('上传成功')
  return true
}
