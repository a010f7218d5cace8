import { context } from '@/core/context'
import { readDate } from '@/core/dates'
import { alert, showToastTop } from '@/core/feedback'
import { ok, type Params, type Request } from '@/core/http'
import { makeId } from '@/core/ids'
import {
  type DangerFile,
  dangerFiles,
  type LocalDanger,
  markDangerFileSent,
  markDangerPosted,
  markDangersCarried,
  myDangers,
} from '@/domain/local/dangers'
import { fileTypes, type LocalVisit, type VisitFile, visitFiles, visits } from '@/domain/local/visits'
import { closeVisit, markVisitFileSent, renameVisit, waitingVisits } from '@/domain/local/visitUploads'
import { reportTransfer } from '@/domain/offlineUpload/errorReport'
import { photoFields, visitFields } from '@/domain/offlineUpload/visitFields'
import { hasProblem, hasVisit, problemFilesAt } from '@/domain/offlineUpload/lookUps'
import { isSettled, sendProblem } from '@/domain/offlineUpload/problems'
import { towerRecordRequest } from '@/domain/visit/assumed'
import { begunVisit, keptVisit, risksIn } from '@/domain/visit/keptVisit'
import { endsWithout, sendMarked } from '@/domain/visit/photoActions'
import { openRecord } from '@/domain/visit/requests'
import { signOutFields } from '@/domain/visit/target'
import { happened, note } from '@/kit/upload/outcomes'
import { type FileStep, type Next, tellFileRefused, type Trouble } from '@/kit/upload/sending'
import type { Sending } from '@/kit/upload/uploadRun'

/**
 * Sends a visit: first its photos and those of the problems at its tower, then the visit, which carries these problems.
 * The visit's request has only a few columns of each problem, so these then go up once more, whole.
 */
export async function sendVisit(opid: string, run: Sending, tellNotTaken: (failure: unknown) => void) {
  const waiting = await visits.one({ ...waitingVisits(), opid })
  if (!waiting) return true
  const visit = await joined(waiting, run)
  const { carried, posted } = await problemsOf(visit, run)
  const photos = (await visitFiles.all({ opid: visit.opid, sent: null })).map(file =>
    uploadPictureForXunshi(file, visit),
  )
  const ofProblems = await getDangerFileList(carried, visit)
  const areSent = [await run.files('巡视图片数量', photos), await run.files('风险图片数量', ofProblems)]
  for (const problem of posted) areSent.push(await sendProblem(problem.id, run))
  // some photos may have been taken with signal. Those that are marked go before the check-out
  const left = wasOpen(visit) ? await sendMarked(visit.opid, run.signal) : 0
  run.signal.throwIfAborted()
  if (areSent.includes(false) || !(await endsWithout(left, run.signal))) return false

  // noted before the visit goes out: if its answer gets lost, the server may know these problems, but not all of their
  // columns
  await markDangersCarried(carried.map(problem => problem.id))
  const params = withBlanks({ ...recordFields(visit), ...problemFields(carried) })
  const add = { method: 'post', url: '/manualPatrol/addOlvuJobOP', params, timeout: 120_000 } as const
  const isSent = await run.post({
    id: visit.opid,
    request: wasOpen(visit) ? await checkOutOf(visit, left) : add,
    accepted: answer => ok(answer, wasOpen(visit) ? '0' : '1'),
    lookUp: () => hasVisit(visit),
    async strikeOff() {
      await closeVisit(visit)
      // the next visit of this tower must not begin with what went out with this one
      if (wasOpen(visit)) keptVisit(visit.opid).forget()
    },
    failed(trouble, failure) {
      if (trouble !== 'cancelled') tellNotTaken(failure)
      return 'stop'
    },
  })
  // reviewers must not decide on a problem without its grade. One that does not get through now waits for its own upload
  if (isSent) for (const problem of carried) await sendProblem(problem.id, run)
  return isSent
}

/** The server has this visit open: it only lacks its photos and its check-out. */
const wasOpen = ({ lixian }: LocalVisit) => lixian === 0
/**
 * The user may have checked in with signal before he did so without: the answer got lost in the valley, or he could not
 * check out there. The server still has that visit open, and the one on the phone goes up as its end: they would else be
 * two. Only if the server has refused to end it, they are.
 */
async function joined(visit: LocalVisit, run: Sending) {
  const { opid, opobjid: id = '', day_task_id = '', intime = '', outtime = '', sspflag, major } = visit
  if (wasOpen(visit)) return (await happened(opid, 'notTaken')) ? renameVisit(visit, makeId(), 1) : visit
  const day = readDate(intime.slice(0, 10))
  // a visit of which the server has some photos goes on under its own id
  if (sspflag === 'tdfile' || !day || (await visitFiles.count({ opid, sent: '1' }))) return visit
  const open = await run.lookedUp(() => openRecord({ id }, day, day_task_id, { byUpload: true }))
  // one that was begun after he had left is another
  const isSame = open && Number(readDate(open.intime)) <= Number(readDate(outtime))
  if (!isSame || String(open.major ?? major) !== major) return visit
  if ((await visits.count({ opid: open.opid })) || (await happened(open.opid, 'notTaken'))) return visit
  // the user may end it himself before this upload does: it is looked up before its check-out goes out
  await note([open.opid], 'unanswered')
  return renameVisit(visit, open.opid, 0)
}
async function checkOutOf(visit: LocalVisit, left: number): Promise<Request> {
  const { opid, opobjid: id = '', opobjname: towerName = '', op_type: taskFlag, intime = '' } = visit
  const noted = begunVisit(opid, id, intime).read()
  const workIdForDay = visit.day_task_id || noted.dayTaskId
  const at = { latitude: visit.out_wd_gps ?? '', lontitude: visit.out_jd_gps ?? '', time: visit.outtime }
  const params = {
    ...signOutFields({ id, towerName, opId: opid, taskFlag, workIdForDay }, at),
    fenxiancount: risksIn(noted) - left + (await visitFiles.count({ opid, isdanger: '1' })),
    companionIds: visit.buiid,
    companionNames: visit.isoperated,
    // typed while there was signal. A server that goes by its own clock would have him at the tower until the upload: the
    // remark tells the true times
    remark: [noted.remark, `离线签到 ${intime}，签退 ${visit.outtime}`].filter(Boolean).join('；'),
  }
  return { method: 'post', url: '/xunshi/towerSignOut', params, timeout: 120_000 }
}

/**
 * The user's problems at the tower. Those that are `posted` are on the server already: their own upload was cut after
 * that, and is now brought to its end. The others are `carried` by the visit. A check-out carries none: they go by
 * themselves.
 */
async function problemsOf(visit: LocalVisit, run: Sending) {
  const problems = await myDangers({ recordTower: visit.opobjid })
  if (wasOpen(visit)) return { carried: [], posted: problems }
  for (const problem of problems) {
    if (await isSettled(problem, run)) {
      problem.posted = '1'
      continue
    }
    // a problem that an earlier visit has carried may be on the server only in part: it is not `posted`
    if (problem.carried) continue
    // the problem's own upload may have posted it, though the answer got lost
    if (!(await run.found(problem.id, () => hasProblem(problem.id)))) continue
    await markDangerPosted(problem.id)
    problem.posted = '1'
  }
  return {
    carried: problems.filter(problem => !problem.posted),
    posted: problems.filter(problem => problem.posted),
  }
}

// ---- the record ------------------------------------------------------------------------------------------------

const withBlanks = (fields: Params) =>
  Object.fromEntries(Object.entries(fields).map(([name, value]) => [name, value ?? '']))

const recordFields = (visit: LocalVisit) => ({
  ...visitFields(visit),
  tdFlag: visit.sspflag,
  uavRecordGroup: visit.daota,
  uavChannenl: visit.from_opid,
  // these two go out as `uavRecordGroup` and `uavChannenl`, and are empty under their own names
  daota: '',
  fromOpid: '',
})
const problemColumns = (problem: LocalDanger) => ({
  id: problem.id,
  dangerRecordType: problem.dangerRecordType,
  recordStartTimeStr: problem.startTimeStr,
  recordUserId: problem.recordUserId,
  recordTower: problem.recordTower,
  sdss: problem.SDSS,
  sblx: problem.SBLX,
  sdsb: problem.SDSB,
  sbbj: problem.SBBJ,
  sdssstr: problem.sdssstr,
  sblxstr: problem.SBLXSTR,
  sdsbstr: problem.SDSBSTR,
  sbbjstr: problem.SBBJSTR,
  recordRemarks: problem.recordRemarks,
})
const problemFields = (problems: LocalDanger[]) =>
  Object.fromEntries(
    problems.flatMap((problem, at) =>
      Object.entries(problemColumns(problem)).map(([name, value]) => [`uavDangerRecordList[${at}][${name}]`, value]),
    ),
  )

// ---- its files -------------------------------------------------------------------------------------------------
// These functions only describe how a file goes up: `run.files` in `sendVisit` sends it.

function uploadPictureForXunshi(file: VisitFile, visit: LocalVisit): FileStep {
  const { id, opid, filepath = '', scsj = '', type_id = '' } = file
  const purpose =
    file.type === fileTypes.towerCheck
      ? { type: 'gtjy', longitudeBaidu: visit.in_jd_baidu, latitudeBaidu: visit.in_wd_baidu, buiid: file.buiid }
      : { type: file.tableid === 'tdfile' ? 'tdfile' : 'olvu' }
  // the single quotes belong to the report, as its readers know it
  const errorLines = [`'opid:${opid};`, `上报时间：${scsj};`, `图片路径：${filepath};`, `部件id：${type_id}';`]
  return {
    id,
    url: '/manualPatrol/uploadImageForNewURL',
    fields: { ...purpose, ...photoFields(file), towerId: file.itemid || '0', id },
    listed: towerRecordRequest(opid),
    strikeOff: () => markVisitFileSent(id),
    ...fileRules(filepath, '本地图片已不存在，请联系管理员', errorLines),
  }
}

async function getDangerFileList(problems: LocalDanger[], visit: LocalVisit) {
  const files = await dangerFiles.all({ record_id: problems.map(problem => problem.id), sent: null })
  const problemOf = (file: DangerFile) => problems.find(problem => problem.id === file.record_id)!
  return files.map(file => uploadDangerPics(file, problemOf(file), visit))
}
function uploadDangerPics(file: DangerFile, problem: LocalDanger, visit: LocalVisit): FileStep {
  const { id, record_id: recordId, filepath = '' } = file
  const { startTimeStr: takeTime = '', SBBJSTR: partname = '' } = problem
  const errorLines = [
    '离线人巡上报缺陷错误;',
    `recordId:${recordId};`,
    `上报时间：${takeTime};`,
    `图片路径：${filepath};`,
    `部件id：${partname}';`,
  ]
  return {
    id,
    url: '/manualPatrol/uploadXunshiDangerImages',
    fields: withBlanks({
      id,
      takeTime,
      voiceLength: file.millisecond,
      type: file.type,
      lineName: visit.line_name,
      towerNo: visit.tower_no,
      partname,
      orderNum: file.order_num,
      userid: context.user.id,
      recordId,
      show: file.show,
      fileName: filepath.split('/').pop(),
    }),
    listed: problemFilesAt(recordId, file.type),
    strikeOff: () => markDangerFileSent(id),
    ...fileRules(filepath, '风险上报本地图片已不存在，请联系管理员', errorLines),
  }
}

/** What is done when a file cannot be sent. `errorLines` tell the administrators which file it was. */
function fileRules(file: string, missingText: string, errorLines: string[]) {
  function failed(trouble: Trouble, failure: unknown): Next {
    if (trouble === 'missing') void alert('图片上传', missingText)
    else if (trouble === 'refused' || trouble === 'storage') tellFileRefused(failure)
    else showToastTop('上传失败！')
    reportTransfer({ errorType: '1', lines: errorLines, file, base: context.serverUrl, trouble, failure })
    // a refusal concerns this file alone: the run goes on with the others
    return trouble === 'refused' ? 'goOn' : 'stop'
  }
  // users in this position may send a record without a file that is no longer on the phone
  const mayLack = String(context.user.userPosition) === '2'
  return { file, accepted: 'unrefused', mayLack, failed } as const
}
