import { context } from '@/core/context'
import { alert, busy, toast } from '@/core/feedback'
import { http, ok, RequestFailed } from '@/core/http'
import { getPosition, type Position } from '@/core/position'
import { idIn, stopsAll, whyNotSent } from '@/core/upload'
import { fileTypes, type LocalVisit, type VisitFile, visitFiles, visits } from '@/domain/local/visits'
import {
  discardVisit,
  markVisitFileSent,
  markVisitPosted,
  removeVisitFile,
  removeVisitIfThrough,
  waitingSpotVisits,
} from '@/domain/local/visitUploads'
import { towerRecordRequest } from '@/domain/visit/assumed'
import type { FileStep, Next } from '@/kit/upload/sending'
import type { Job, Sending } from '@/kit/upload/uploadRun'
import { hasVisit } from './lookUps'
import { tellRefusal } from './problems'
import { photoFields, visitFields } from './visitFields'

const timeout = 10_000_000
/** The server needs a moment to store the last photo, before it is asked to report the abnormal photos as problems. */
const problemsAfter = 1500

/** The jobs that send these spot photo visits, whichever screen the user sends them from. */
export async function spotVisitJobs(spotVisits: LocalVisit[]) {
  // a visit that is not posted yet is sent with the place where the user is now
  const position = spotVisits.some(visit => !visit.posted) ? await busy('', () => getPosition()) : undefined
  return spotVisits.map(({ opid }): Job => ({ id: opid, send: run => sendSpotVisit(opid, run, position) }))
}

/**
 * Sends a visit that was made as a spot photo: its record, its files, and then the request that reports its abnormal
 * photos as problems. `position` is where the user is now.
 */
async function sendSpotVisit(opid: string, run: Sending, position?: Position) {
  const visit = await visits.one({ ...waitingSpotVisits(), opid })
  if (!visit) return true
  if (!visit.posted && !(await postRecord(visit, run, position))) return false

  const unsent = await visitFiles.all({ opid, sent: null })
  const steps = unsent.map(file => (file.type === fileTypes.clip ? clipStep(file) : photoStep(file, visit)))
  if (!(await run.files('文件数量', steps))) return false
  // "2": an earlier run has asked for the problems
  if (visit.posted !== '2') run.later(problemsAfter, signal => askForProblems(opid, signal))

  // all files are sent: only clips stay, until their covers are sent too
  const sent = await visitFiles.all({ opid })
  // `sltid` is the path of a clip's cover, `video_id` the id that the server gave the clip
  const withCover = sent.filter(file => file.video_id && file.sltid)
  const withoutCover = sent.filter(file => !withCover.includes(file))
  for (const file of withoutCover) await removeVisitFile(file)
  const areCoversSent = await run.files('视频封面', withCover.map(uploadFileForShiPin))
  await removeVisitIfThrough(opid)
  return areCoversSent
}

async function postRecord(visit: LocalVisit, run: Sending, position?: Position) {
  const { opid } = visit
  const countPic = await visitFiles.count({ opid })
  const place = { latitudeGps: position?.latitude, longitudeGps: position?.lontitude }
  const params = { ...visitFields(visit), countPic, ...place }
  return run.post({
    id: opid,
    request: { method: 'post', url: '/offline/addOlvuJobOP', params, timeout },
    accepted: answer => ok(answer, '1'),
    lookUp: () => hasVisit(visit),
    strikeOff: () => markVisitPosted(opid, '1'),
    failed(trouble, failure) {
      tellRefusal(trouble, failure)
      return 'stop'
    },
    discard: () => discardVisit(opid),
  })
}

/**
 * Asks the server to report the visit's abnormal photos as problems. Any answer will do, also an error 500. The request
 * is sent again with the next upload if a lost connection, an ended session, a busy server or a gateway has stopped it.
 */
async function askForProblems(opids: string, signal: AbortSignal) {
  const url = '/offline/autoUploadDangerFromXunShi'
  try {
    await http({ method: 'post', url, params: { opids }, timeout, signal, quiet: true })
  } catch (failure) {
    if (!(failure instanceof RequestFailed)) throw failure
    if (stopsAll(failure) || failure.status > 500) return false
  }
  await markVisitPosted(opids, '2')
  await removeVisitIfThrough(opids)
  return true
}

/** Tells why a file was not sent, such as "文件太大". If that is not known, tells `network`, which blames the network. */
const tellWhy =
  (network: string, tell: (text: string) => unknown, next: Next): FileStep['failed'] =>
  (trouble, failure) => {
    if (trouble !== 'cancelled') tell(whyNotSent(failure) ?? network)
    return next
  }
const stepOf = ({ id, opid, filepath = '' }: VisitFile) => ({ id, file: filepath, listed: towerRecordRequest(opid) })

const photoStep = (file: VisitFile, visit: LocalVisit): FileStep => ({
  ...stepOf(file),
  url: '/image/uploadImageForNewURL',
  fields: { type: 'olvu', ...photoFields(file), contentId: file.buiid || undefined, towerId: visit.opobjid },
  accepted: 'unrefused',
  strikeOff: () => removeVisitFile(file),
  failed: tellWhy('网络不稳定!', text => alert('离线数据上传', text), 'stop'),
})

const clipStep = (file: VisitFile): FileStep => ({
  ...stepOf(file),
  url: '/xunshi/videoUpload',
  fields: { userid: context.user.id, type: '1', opid: file.opid },
  accepted: 'status0',
  strikeOff: answer => markVisitFileSent(file.id, idIn(answer ?? '')),
  failed(trouble, failure) {
    // if the server refuses a clip, the user is told the same as on a weak signal: he tries again later
    const why = trouble === 'refused' ? undefined : whyNotSent(failure)
    if (trouble !== 'cancelled') toast(why ?? '网络不稳定，录像上传失败!', 'bottom')
    return 'stop'
  },
})

/** Describes how the cover of a clip goes up. */
const uploadFileForShiPin = (file: VisitFile): FileStep => ({
  ...stepOf({ ...file, filepath: file.sltid }),
  url: '/image/upload',
  fields: { type: 'xsspfm', userid: context.user.id, opid: file.opid, videoId: file.video_id },
  accepted: 'unrefused',
  strikeOff: () => removeVisitFile(file),
  failed: tellWhy('网络不稳定，请重新上传!', text => alert('上传图片', text), 'goOn'),
})
