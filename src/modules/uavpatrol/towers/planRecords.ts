import { context } from '@/core/context'
import { uavdb } from '@/core/database'
import { alert, busy, confirm, loading, showToastTop } from '@/core/feedback'
import { http, ok, tellFailed } from '@/core/http'
import { refusalText } from '@/core/refusals'
import { towersOfFlight } from '@/domain/flight/planProgress'
import { type FlightRecord, flightPhotos, flights, flownOffline, isOnRoute, myFlights } from '@/domain/local/flights'
import type { Edition } from './editions'
import type { FlownEntry, TourRow } from './requests'

// A plan's flights on the phone, and how they are brought into line with the server.

/** The user's finished flights of a plan that the server does not have yet. */
const unsentFlights = (dayTaskId: string) => myFlights({ dayTaskId, opstatus: '2', upload_flag: null })
/** The same, the newest first. Flights of a plan that was downloaded are left out: they are sent from the offline data. */
export const waitingRecords = async (dayTaskId: string) =>
  (await unsentFlights(dayTaskId)).filter(record => !flownOffline(record)).reverse()
/**
 * The towers that these flights have photographed. The server may still list a tower that was flown without signal, until
 * `checkUpdate` reports it.
 */
export const photographed = async (dayTaskId: string) =>
  (await unsentFlights(dayTaskId)).filter(({ photos }) => photos.all).flatMap(towersOfFlight)
/** How many towers these flights have covered: one route flies both circuits of a structure. */
export const towersFlown = (records: FlightRecord[]) =>
  records.reduce((count, record) => count + (isOnRoute(record) && record.ttshFlag === '1' ? 2 : 1), 0)

export const recordRow = (record: FlightRecord): TourRow => ({
  id: record.id,
  opid: record.id,
  opType: '2',
  towerId: record.opobjid,
  tower_name: record.opobjname,
  intime: record.intime,
  outtime: record.outtime,
  uavType: record.uav_type,
  ttshFlag: record.ttshFlag,
  longitude_gps: record.in_jd_gps,
  latitude_gps: record.in_wd_gps,
  dayTaskTowerId: record.dayTaskTowerId,
  line_name: record.line_name,
  towerNo: record.tower_no,
  opusername: record.opusername,
  uavRecordType: record.flightType,
  needXiazaiFlag: record.photos.noFull > 0,
})

/** Lets the pilot declare a tower done although its flight on a route has broken off. True if the server agrees. */
export async function showUpdate({ server, plansUrl }: Edition, { id, dayTaskId, towerId }: TourRow) {
  if (!(await confirm('记录更新', '是否将该记录更新完成?', { ok: '是', cancel: '否' }))) return false
  // done, and flown on a route
  const params = { id, status: 2, flightType: 2, dayTaskId }
  const answer = await loading(() => http({ method: 'post', server, url: `${plansUrl}/updateTaskDayTower`, params }))
  if (!ok(answer, '0')) return void showToastTop(refusalText(answer) || '更新失败')
  const ofTower = { opuserid: context.user.id, dayTaskTowerId: id, opobjid: towerId }
  // a phone that has never flown has no table to write into
  if (await flights.count(ofTower)) await uavdb.transaction([flights.update(ofTower, { opstatus: '2' })])
  showToastTop('更新成功!')
  return true
}

/**
 * Finishes on the phone what the server lists as flown: where the answer to `showUpdate` got lost, the flight would stay
 * unfinished here alone, and its photos never go up. True if there was any.
 */
export async function finishListed(dayTaskId: string, listed: readonly TourRow[]) {
  const unfinished = await myFlights({ dayTaskId, opstatus: '1', upload_flag: null })
  const flown = unfinished.filter(({ id }) => listed.some(({ opid }) => opid === id)).map(({ id }) => id)
  if (flown.length) await uavdb.transaction([flights.update({ id: flown }, { opstatus: '2' })])
  return flown.length > 0
}

/**
 * Reports the plan's flights that have photos to the server, which answers with the towers that it counts as done:
 * their flights are then finished on the phone too. Returns true when the server has updated any.
 */
export async function checkUpdate({ server, plansUrl }: Edition, dayTaskId: string) {
  const emphasis = '把手机中的飞行记录报给服务器核对，已飞完的杆塔改为已巡视。'
  const text = '是否确定检测更新当前任务下杆塔巡视存在异常情况?'
  if (!(await confirm('检测更新', text, { emphasis }))) return false
  return busy('正在加载中,请稍后。。。', async () => {
    const opflightFileArr = await flownEntries(dayTaskId)
    if (!opflightFileArr.length) return void showToastTop('暂未发现有巡视记录')
    const json = { dayTaskId, opflightFileArr }
    const url = `${plansUrl}/flightAllTaskTower`
    const asked = { method: 'post', server, url, contentType: 'application/json', json, quiet: true } as const
    const sayFailed = () => void alert('更新失败', '更新失败，请稍后尝试重新点击')
    const answer = await http(asked).catch(failure => tellFailed(failure, sayFailed))
    if (answer === undefined) return
    if (typeof answer !== 'object') return sayFailed()
    if (String(answer.res) !== '1') return void showToastTop(refusalText(answer) || '没有记录被更新')
    // the server answers the ids as a list or as one text, with or without quotes
    const dayTaskTowerId = String(answer.t ?? '').match(/[^,'"\s]+/g) ?? []
    await uavdb.transaction([flights.update({ dayTaskTowerId }, { opstatus: '2' })])
    showToastTop('更新成功')
    return true
  })
}
async function flownEntries(dayTaskId: string) {
  const entries: FlownEntry[] = []
  for (const record of await flights.all({ dayTaskId })) {
    const yxsNums = await flightPhotos.count({ opid: record.id })
    if (!yxsNums) continue
    const { opobjid: towerId, opstatus: status, flightType, dayTaskTowerId: id } = record
    entries.push({ towerId, yxsNums, status, dayTaskId, flightType, id })
  }
  return entries
}
