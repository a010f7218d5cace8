import { context } from '@/core/context'
import { alert, toast } from '@/core/feedback'
import { type Value } from '@/core/database'
import { type Answer, ok } from '@/core/http'
import { whyNotSent } from '@/core/upload'
import { isReviewed } from '@/domain/danger/dangerRecord'
import {
  correctDanger,
  type DangerFile,
  dangerFiles,
  dangerRecords,
  dsDangerRecords,
  type LocalDanger,
  markDangerPosted,
  removeDanger,
  removeDangerFile,
  wholeProblem,
} from '@/domain/local/dangers'
import { type FileStep, type Next, type Trouble, withReasonOf } from '@/kit/upload/sending'
import type { Sending } from '@/kit/upload/uploadRun'
import { hasProblem, problemAt, problemFilesAt } from './lookUps'

/** After a failure a run goes on with the next record, unless the connection is gone. */
export const goOn = (trouble: Trouble): Next => (trouble === 'cut' ? 'stop' : 'goOn')
/** Tells that the server refused a record. Any other trouble has been told already, by the request itself. */
export function tellRefusal(trouble: Trouble, failure: unknown) {
  const text = '服务器未接收该记录，已保留在手机中，请稍后重新上传'
  if (trouble === 'refused') void alert('离线数据上传', withReasonOf(text, failure))
}
/** Tells why a file did not go up, for example because it is too large. Without a known reason it is the network. */
export function tellFile(trouble: Trouble, failure: unknown) {
  if (trouble !== 'cancelled') toast(whyNotSent(failure) ?? '网络不稳定!', 'bottom')
  return goOn(trouble)
}

/**
 * Whether only the problem's files are left to be sent. A problem that a visit has carried is posted once more, whole, but
 * not when reviewers have decided about it meanwhile: that would undo their decision. Without a connection the run ends,
 * as nobody knows whether they have. Where they have only corrected its text or graded it, the problem goes out with that.
 */
export async function isSettled(problem: LocalDanger, run: Sending) {
  if (problem.posted) return true
  if (!problem.carried) return false
  const stored = await run.lookedUp(() => problemAt(problem.id))
  if (stored?.id !== problem.id) return false
  // a visit carries no grade, which then reads as "4"
  const isGraded = ['1', '2', '3'].includes(String(stored.dangerRange))
  const corrected = {
    recordRemarks: stored.recordRemarks || problem.recordRemarks,
    dangerRange: isGraded ? String(stored.dangerRange) : problem.dangerRange,
  }
  Object.assign(problem, corrected)
  // on the phone too: the next visit carries the problem once more, without its grade
  await correctDanger(problem.id, corrected)
  if (!isReviewed(stored)) return false
  await markDangerPosted(problem.id)
  return true
}

type Problems = typeof dangerRecords | typeof dsDangerRecords
/**
 * All columns of a row, without those that only the phone uses. A shell may have filled more than `problem` has. The
 * names in `problem` are spelt as the server wants them.
 */
async function columnsOf(problem: { id: string }, table: Problems) {
  const columns = { ...(await wholeProblem(problem.id, table)), ...problem }
  return { ...columns, account: undefined, posted: undefined, carried: undefined }
}

async function fenXianUpload(problem: LocalDanger, run: Sending) {
  const { SDSS: sdss, SBLX: sblx, SDSB: sdsb, SBBJ: sbbj, FXLX: fxlx, FXBX: fxbx } = problem
  const { SBLXSTR: sblxStr, SDSBSTR: sdsbStr, SBBJSTR: sbbjStr, FXLXSTR: fxlxStr, FXBXSTR: fxbxStr } = problem
  // the levels go out once more, under the names that they have in a report with signal
  const copies = { sdss, sblx, sdsb, sbbj, fxlx, fxbx, sblxStr, sdsbStr, sbbjStr, fxlxStr, fxbxStr }
  const params = { ...(await columnsOf(problem, dangerRecords)), ...copies }
  return run.post({
    ...postStep(problem.id, dangerRecords),
    request: { method: 'post', url: '/offline/addDangerRecord', params },
    // a problem that a visit has carried would be found, but the server lacks most of its columns: it is always posted
    lookUp: async () => !problem.carried && hasProblem(problem.id),
  })
}
const postStep = (id: string, table: Problems) => ({
  id,
  accepted: (answer: Answer) => ok(answer, '1'),
  lookUp: () => hasProblem(id),
  strikeOff: () => markDangerPosted(id, table),
  failed(trouble: Trouble, failure: unknown) {
    tellRefusal(trouble, failure)
    return goOn(trouble)
  },
  discard: () => removeDanger(id, table),
})

const uploadDangerPic = ({ record_id: opid }: DangerFile) => ({
  url: '/image/upload',
  fields: { type: 'fxsb', groupid: context.user.office?.id, opid },
})
const uploadDangerAudio = ({ record_id: recordId, millisecond: voiceLength }: DangerFile) => ({
  url: '/user/audioRecorderUpload',
  fields: { type: '2', fileType: '1', recordId, trackingId: '', voiceLength },
})
function fileStep(file: DangerFile, time: Value): FileStep {
  const { url, fields } = file.type === '2' ? uploadDangerAudio(file) : uploadDangerPic(file)
  return {
    id: file.id,
    file: file.filepath ?? '',
    url,
    fields: { ...fields, userid: context.user.id, lixianFlag: 1, time },
    accepted: file.type === '2' ? 'status0' : 'unrefused',
    listed: problemFilesAt(file.record_id, file.type),
    strikeOff: () => removeDangerFile(file),
    failed: tellFile,
  }
}

/** Sends a problem by itself, record first. Files that have gone with a visit do not go again. */
export async function sendProblem(id: string, run: Sending) {
  const problem = await dangerRecords.one({ id })
  if (!problem) return true
  if (!(await isSettled(problem, run)) && !(await fenXianUpload(problem, run))) return false
  if (!(await sendFiles(id, problem.startTimeStr, run))) return false
  await removeDanger(id)
  return true
}
/** The same for a problem that the shell has recorded. */
export async function sendDsProblem(id: string, run: Sending) {
  const problem = await dsDangerRecords.one({ id })
  if (!problem) return true
  const params = await columnsOf(problem, dsDangerRecords)
  const request = { method: 'post', url: '/offline/addDsDangerRecord', params } as const
  if (!problem.posted && !(await run.post({ ...postStep(id, dsDangerRecords), request }))) return false
  if (!(await sendFiles(id, problem.startTimeStr, run))) return false
  await removeDanger(id, dsDangerRecords)
  return true
}
async function sendFiles(record_id: string, time: Value, run: Sending) {
  const files = await dangerFiles.all({ record_id, sent: null })
  return run.files(
    '文件数量',
    files.map(file => fileStep(file, time)),
  )
}
