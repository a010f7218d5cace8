import { context } from '@/core/context'
import { decodedTwice } from '@/core/decodedTwice'
import { alert, showToastTop } from '@/core/feedback'
import { ok } from '@/core/http'
import { refusalText } from '@/core/refusals'
import { whyNotSent } from '@/core/upload'
import { defectForm, overCorrected } from '@/domain/acceptance/defectForm'
import { keptYsDefects, removeYsDefects, sentYsDefects } from '@/domain/local/acceptance'
import {
  type DangerFile,
  dangerFiles,
  type LocalDanger,
  markDangerFileSent,
  markDangerPosted,
} from '@/domain/local/dangers'
import { goOn, tellRefusal } from '@/domain/offlineUpload/problems'
import { dropDraft } from '@/kit/draft/keptDraft'
import { happened } from '@/kit/upload/outcomes'
import { type FileStep, tellFileRefused, type Trouble } from '@/kit/upload/sending'
import { type Job, type Sending, uploadRun } from '@/kit/upload/uploadRun'
import { changeParams, filesOf, findDefect, isDecided, refusesChange } from '../defects/requests'
import { changeDraft, formOf } from './keptDefect'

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

/** The defect as the server has it; nothing if the server cannot say: better sent twice than never. */
async function onServer(id: string) {
  const defects = await findDefect(id, { quiet: true })
  return 'refused' in defects ? undefined : defects.rows[0]
}
function failed(trouble: Trouble, failure: unknown) {
  tellRefusal(trouble, failure)
  return goOn(trouble)
}
/** With `isMissing` the server has been asked for the defect already and has not shown it: it is not asked again. */
function uploadYsDangerRecod(defect: LocalDanger, run: Sending, { isMissing = false } = {}) {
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
    lookUp: async () => !isMissing && !!(await onServer(id)),
    strikeOff: () => markDangerPosted(id),
    failed,
  })
}

/**
 * For a defect that was sent without an answer and changed since: if it has arrived, only the change is sent, over what
 * was corrected there on another phone.
 */
async function uploadChange(defect: LocalDanger, run: Sending) {
  const { id } = defect
  const stored = await run.found(id, () => onServer(id))
  if (!stored) return uploadYsDangerRecod(defect, run, { isMissing: true })
  const sent = (await sentYsDefects(id)).map(formOf)
  const { recordTower = '', recordLine, lineName, towerNo } = stored
  const now = defectForm(stored, { id: recordTower, lineId: recordLine, lineName, towerNo })
  const changed = overCorrected(formOf(defect), sent, now)
  const params = changeParams(stored, { ...stored, ...changed })
  let reason = ''
  /** The defect itself is there, and may be under review or past it by now: then no later upload helps. */
  function changeFailed(trouble: Trouble) {
    const text = `${reason || '服务器未接收修改'}。\n该缺陷此前已上传，只有之后的修改留在手机中，不再需要时请删除。`
    if (trouble === 'refused') void alert('离线数据上传', text)
    return goOn(trouble)
  }
  if (isDecided(stored)) {
    reason = '该缺陷已进入下一步，不能修改'
    changeFailed('refused')
    return false
  }
  return run.post({
    id,
    request: { method: 'post', url: '/lineReYs/updateDangerous', params },
    accepted(answer) {
      reason = refusalText(answer)
      return !refusesChange(answer)
    },
    // the same change does no harm a second time
    lookUp: async () => false,
    strikeOff: () => markDangerPosted(id),
    failed: changeFailed,
  })
}

/** Sends the files first: a reviewer never finds a defect without its photos. */
async function send(id: string, run: Sending) {
  const [defect] = await keptYsDefects({ id })
  if (!defect || defect.posted) return true
  const unsentFiles = await dangerFiles.all({ record_id: id, sent: null })
  const steps = unsentFiles.map(file => fileStep(file, defect))
  if (!(await run.files('文件数量', steps))) return false
  const isChanged = await happened(id, 'changedSince')
  return isChanged ? uploadChange(defect, run) : uploadYsDangerRecod(defect, run)
}

/** Takes defects off the phone, with the changes that were begun and never submitted: nothing leads to these any more. */
export async function takeOff(ids: string[]) {
  await removeYsDefects(ids)
  for (const id of ids) await dropDraft(changeDraft({ id }))
}

/** Sends the defects one by one. They leave the phone together, when the server has the last. */
export async function uploadDefects(chosen: LocalDanger[]) {
  const ids = chosen.map(defect => defect.id)
  const jobs = ids.map((id): Job => ({ id, send: run => send(id, run) }))
  if (!(await uploadRun({ jobs, heading: (place, of) => `正在上传第${place}/${of}条缺陷数据` }))) return false
  await takeOff(ids)
  showToastTop('上传成功')
  return true
}
