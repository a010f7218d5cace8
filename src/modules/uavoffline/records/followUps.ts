import { context } from '@/core/context'
import { qavdb, uavdb } from '@/core/database'
import { alert, busy, showToastTop } from '@/core/feedback'
import { http, ok, RequestFailed } from '@/core/http'
import { withReason } from '@/core/refusals'
import { stopsAll, whyNotSent } from '@/core/upload'
import { CheckRefused, sendCheck } from '@/domain/flight/sendCheck'
import { partOrders } from '@/domain/local/flights'
import { type TowerCheckRow, towerChecks } from '@/domain/local/towerChecks'
import { happened, note } from '@/kit/upload/outcomes'
import { givesUp } from '@/kit/upload/sending'
import { uploadRun } from '@/kit/upload/uploadRun'
import { deleteFileByPath } from '@/plugins/files'

// What else the pilot has noted without a network: the order of towers' parts, and checks of towers' positions. They
// are sent after the flights. If the server refuses one of them, the others are still sent.

/** Sends the orders into which the pilot has put the parts of towers. False when one of them still waits. */
export async function uploadTowerParts() {
  const user_id = context.user.id
  let isComplete = true
  for (const { tower_id, tower_sort_list } of await partOrders.all({ user_id })) {
    const params = { towerId: tower_id, towerParts: tower_sort_list }
    const request = { method: 'post', url: '/towerParts/uploadLXTowerParts', params } as const
    const answer = await busy('正在上传部件顺序...', () => http(request)).catch(passOver)
    if (!ok(answer, '1')) {
      isComplete = false
      continue
    }
    // an order that the pilot has changed meanwhile is another row, and stays
    const sent = { tower_id, tower_sort_list: tower_sort_list ?? null, user_id }
    await uavdb.transaction([partOrders.remove(sent)])
  }
  if (!isComplete) showToastTop('部件顺序未上传，已保留在手机中')
  return isComplete
}
/** For `catch`: lets the run go on after a failed request, unless the next one would fail too. */
function passOver(failure: unknown) {
  if (!(failure instanceof RequestFailed) || stopsAll(failure)) throw failure
}

const fieldsOf = (check: TowerCheckRow) => ({
  id: check.id,
  lineId: check.line_id,
  towerId: check.tower_id,
  lineName: check.line_name,
  towerNo: check.tower_no,
  checkTimeStr: check.check_time,
  longitudeGps: check.longitude_gps,
  latitudeGps: check.latitude_gps,
  nowLongitudeGps: check.now_longitude_gps,
  nowLatitudeGps: check.now_latitude_gps,
  distance: check.distance,
  checkUser: check.check_user,
  checkUserName: check.check_user_name,
  towerShFlag: check.tower_sh_flag,
  towerShIds: check.tower_sh_ids,
  picUrl: check.pic_url ?? '',
  offLineFlag: '1',
})

export const countWaitingChecks = () => towerChecks.count({ check_user: context.user.id })

/** Sends the checks of towers' positions. Each is deleted when the cloud has it; a cancel stops before the next one. */
export async function uploadTowerCheckData() {
  const checks = await towerChecks.all({ check_user: context.user.id })
  if (!checks.length) return
  await uploadRun({
    jobs: checks.map(check => ({ id: check.id, send: ({ signal }) => uploadCheckTower(check, signal) })),
    heading: (place, of) => `正在上传第${place}/${of}条杆塔校验数据`,
  })
}
/** One that is refused in a second run too may never be taken, as its tower is gone: the pilot may delete it. */
async function isGivenUp({ id, line_name = '', tower_no = '' }: TowerCheckRow, reason: string, signal: AbortSignal) {
  const isSecondTime = await happened(id, 'notTaken')
  await note([id], 'notTaken')
  if (!isSecondTime) return void showToastTop(withReason('上传校验记录异常 ', reason))
  const text = `服务器再次拒绝了${line_name}${tower_no}的杆塔校验。可以保留它并联系管理员，或从手机中删除。`
  return givesUp(withReason(text, reason), '删除后不能恢复。', '删除校验', signal)
}
/** True also for one that still waits, which the pilot has been told. It fails where the next one would fail too. */
async function uploadCheckTower(check: TowerCheckRow, signal: AbortSignal) {
  try {
    await sendCheck(fieldsOf(check), check.pic_url)
  } catch (failure) {
    if (failure instanceof CheckRefused) {
      if (!(await isGivenUp(check, failure.message, signal))) return true
    } else {
      // only for a photo: a check without one goes by a request that has told its failure itself
      if (failure instanceof RequestFailed && check.pic_url)
        void alert('图片上传', whyNotSent(failure) ?? '网络不稳定，请重新上传!')
      passOver(failure)
      return true
    }
  }
  await qavdb.transaction([towerChecks.remove({ id: check.id })])
  if (check.pic_url) await deleteFileByPath(check.pic_url)
  return true
}
