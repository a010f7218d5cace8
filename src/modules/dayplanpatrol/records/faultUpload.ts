import { confirm, showToastTop } from '@/core/feedback'
import { ok } from '@/core/http'
import {
  markPatrolPhotoSent,
  ordersToUpload,
  type OrderWithFault,
  patrolPhotos,
  removePatrol,
} from '@/domain/local/faults'
import { bare } from '@/kit/form'
import { happened } from '@/kit/upload/outcomes'
import { type FileStep, type Next, tellFileRefused, type Trouble } from '@/kit/upload/sending'
import type { Sending } from '@/kit/upload/uploadRun'
import { storedSections } from '../fault/phoneStore'
import { isSubmitted } from '../fault/records'
import { towerString } from '../fault/sections'
import { detailOf, storedSearch } from '../fault/serverStore'

/**
 * A search that was begun here can be written on with signal before it goes up, and an upload replaces the findings on
 * the server: the user decides which of the two count. Findings that he has only saved there, and taken up here again,
 * are not lost.
 */
async function mayReplace({ id, patrol_no, profile, start_time }: OrderWithFault, { lookedUp, signal }: Sending) {
  const stored = await lookedUp(() => storedSearch(id))
  signal.throwIfAborted()
  // what has gone up from here without an answer began when this search did. So may another one, to the minute
  if (stored?.startTimeStr === start_time && (await happened(id, 'unanswered'))) return true
  const [there, here] = [bare(stored?.profile), bare(profile)]
  if (there === here || (!isSubmitted(stored) && here.includes(there))) return true
  const done = isSubmitted(stored) ? '提交' : '保存'
  const text = `巡视单${patrol_no}已在线${done}过，排查情况：${stored?.profile ?? ''}\n是否用手机中的记录覆盖？`
  return confirm('数据上传', text, { ok: '覆盖', cancel: '不上传', signal })
}

/** Sends the search for a fault, photos first. `onRefused` runs when the server does not take it. */
export async function sendFaultPatrol(id: string, run: Sending, onRefused: (failure: unknown) => void) {
  const order = (await ordersToUpload()).find(waiting => waiting.id === id)
  if (!order) return true
  if (!(await mayReplace(order, run))) return false
  const photos = (await patrolPhotos(id)).filter(photo => !photo.sent)
  const steps = photos.map(({ id: photoId, file_name: imgName, file_path: filePath = '' }): FileStep => {
    const fileName = filePath.split('/').pop()
    return {
      id: photoId,
      file: filePath,
      url: '/faultPatrol/uploadYsDangerImages',
      fields: { id: photoId, faultId: id, imgName, filePath, patrolNo: order.patrol_no, fileName },
      accepted: 'unrefused',
      listed: detailOf(id),
      strikeOff: () => markPatrolPhotoSent(photoId),
      failed: photoFailed,
    }
  })
  if (!(await run.files('图片数量', steps))) return false

  const params = {
    id,
    startTimeStr: order.start_time,
    faultFound: order.fault_found,
    spotWeather: order.spot_weather,
    profile: order.profile,
    signTimeStr: order.sign_time,
    towers: towerString(await storedSections(id)),
    saveType: '2',
  }
  return run.post({
    id,
    request: { method: 'post', url: '/faultPatrol/saveDate', params },
    accepted: answer => ok(answer, '1'),
    // submitted there with the same findings, this search has arrived: he may have corrected it since it went out
    async lookUp() {
      const stored = await storedSearch(id)
      const findings = ['faultFound', 'spotWeather', 'profile', 'towers'] as const
      return isSubmitted(stored) && findings.every(key => bare(`${stored?.[key]}`) === bare(`${params[key]}`))
    },
    strikeOff: () => removePatrol(order),
    failed(trouble, failure) {
      if (trouble === 'refused') onRefused(failure)
      return 'stop'
    },
  })
}

function photoFailed(trouble: Trouble, failure: unknown): Next {
  if (trouble === 'refused') {
    tellFileRefused(failure)
    return 'goOn'
  }
  showToastTop('上传失败，请检查网络是否连接！')
  return 'stop'
}
