import { context } from '@/core/context'
import { alert, toast } from '@/core/feedback'
import { http, ok, RequestFailed } from '@/core/http'
import type { Position } from '@/core/position'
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
import { hasVisit } from '@/domain/offlineUpload/lookUps'
import { tellRefusal } from '@/domain/offlineUpload/problems'
import { photoFields, visitFields } from '@/domain/offlineUpload/visitFields'
import { towerRecordRequest } from '@/domain/visit/assumed'
import type { FileStep, Next } from '@/kit/upload/sending'
import type { Sending } from '@/kit/upload/uploadRun'

const timeout = 10_000_000
/** The server wants a moment to file the last photo before it is asked what the photos show. */
const handOverAfter = 1500

/**
 * Sends a visit that was made as a spot photo, record first: then its files, then the request that makes problems of
 * its abnormal photos. `at` is where the user stands now.
 */
export async function uploadTaskDataAction(opid: string, run: Sending, at?: Position) {
  const visit = await visits.one({ ...waitingSpotVisits(), opid })
  if (!visit) return true
  if (!visit.posted && !(await postRecord(visit, run, at))) return false

  const unsent = await visitFiles.all({ opid, sent: null })
  const steps = unsent.map(file => (file.type === fileTypes.clip ? clipStep(file) : photoStep(file, visit)))
  if (!(await run.files('文件数量', steps))) return false
  if (visit.posted !== '2') run.later(handOverAfter, signal => handOver(opid, signal))

  const left = await visitFiles.all({ opid })
  const covered = left.filter(file => file.video_id && file.sltid)
  for (const file of left) if (!covered.includes(file)) await removeVisitFile(file)
  const through = await run.files('视频封面', covered.map(uploadFileForShiPin))
  await removeVisitIfThrough(opid)
  return through
}

async function postRecord(visit: LocalVisit, run: Sending, at?: Position) {
  const { opid } = visit
  const countPic = await visitFiles.count({ opid })
  const params = { ...visitFields(visit), countPic, latitudeGps: at?.latitude, longitudeGps: at?.lontitude }
  return run.post({
    id: opid,
    request: { method: 'post', url: '/offline/addOlvuJobOP', params, timeout },
    accepted: answer => ok(answer, '1'),
    lookUp: () => hasVisit(visit),
    strikeOff: () => markVisitPosted(opid, '1'),
    failed(trouble) {
      tellRefusal(trouble)
      return 'stop'
    },
    discard: () => discardVisit(opid),
  })
}

/** Any answer will do, an error 500 too: only a request that may not have arrived is sent again. */
async function handOver(opids: string, signal: AbortSignal) {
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

/** Says why a file did not go up ("文件太大", say), or blames the network. */
const telling =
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
  failed: telling('网络不稳定!', text => alert('离线数据上传', text), 'stop'),
})

const clipStep = (file: VisitFile): FileStep => ({
  ...stepOf(file),
  url: '/xunshi/videoUpload',
  fields: { userid: context.user.id, type: '1', opid: file.opid },
  accepted: 'status0',
  strikeOff: answer => markVisitFileSent(file.id, idIn(answer ?? '')),
  failed(trouble, failure) {
    const why = trouble === 'refused' ? undefined : whyNotSent(failure)
    if (trouble !== 'cancelled') toast(why ?? '网络不稳定，录像上传失败!', 'bottom')
    return 'stop'
  },
})

const uploadFileForShiPin = (file: VisitFile): FileStep => ({
  ...stepOf({ ...file, filepath: file.sltid }),
  url: '/image/upload',
  fields: { type: 'xsspfm', userid: context.user.id, opid: file.opid, videoId: file.video_id },
  accepted: 'unrefused',
  strikeOff: () => removeVisitFile(file),
  failed: telling('网络不稳定，请重新上传!', text => alert('上传图片', text), 'hold'),
})
