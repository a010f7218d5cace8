import { context, isProvincial } from '@/core/context'
import { alert, confirm, showToastTop } from '@/core/feedback'
import { cloudUrl, ok } from '@/core/http'
import { goto } from '@/core/screens'
import { confirmDownload, downloadEntries, fly, storedMachine } from '@/domain/flight/machine'
import { deleteFinishPlanTask, finishedOrLeft, reopenTower, updatePlanDayStatus } from '@/domain/flight/planState'
import { confirmFlyAgain, countPhotos, type RecordList, flightRecordList } from '@/domain/flight/recordList'
import { bothFiles, deletable, deleteRecords } from '@/domain/flight/removal'
import { flightUploader, pictureBase, type UploadEdition } from '@/domain/flight/upload'
import {
  type FlightRecord,
  flownOffline,
  isFinished,
  myFlights,
  needsDownload,
  partOrders,
} from '@/domain/local/flights'
import { planTowers } from '@/domain/local/plans'
import { orNothing } from '@/kit/load'
import { flight } from '@/plugins/flight'
import { rethrowFault } from '@/plugins/phone'
import { countWaitingChecks, uploadTowerCheckData, uploadTowerParts } from './followUps'

const title = '数据上传'
const offlineUpload: UploadEdition = {
  cloud: isProvincial,
  url(base) {
    const folder = isProvincial() ? `${cloudUrl()}/plantask/app/offLine` : `${base}/offLineTaskDay`
    return `${folder}/uavOfflineUploadImages`
  },
  fields: (photo, record) => ({
    airpointid: photo.airpointid,
    patrolTypeStatus: record.patrol_type_status,
    patrolTypeName: record.patrol_type_name,
    ttshFlag: record.ttshFlag,
  }),
  forgetsFolder: true,
}

/**
 * A flight as the flight app takes it to fetch photos that are still on the drone. Where its plan is no longer on the
 * phone, the record itself says which tower it was.
 */
async function towerEntry(record: FlightRecord) {
  const { id: opid, dayTaskTowerId, major, uav_code, patrol_type_name: patrolTypeName } = record
  const tower = await planTowers.one({ id: dayTaskTowerId })
  return {
    id: dayTaskTowerId,
    dayTaskTowerId,
    towerId: tower?.tower_id ?? record.opobjid,
    status: tower?.status,
    dayTaskId: tower?.day_task_id ?? record.dayTaskId,
    longitude_gps: tower?.longitude_gps ?? record.in_jd_gps,
    latitude_gps: tower?.latitude_gps ?? record.in_wd_gps,
    ttshIds: tower?.ttsh_ids,
    line_name: tower?.line_name ?? record.line_name,
    line_id: tower?.line_id,
    towerNo: tower?.tower_no ?? record.tower_no,
    tower_name: tower?.tower_name ?? record.opobjname,
    order_num: tower?.order_num,
    towerProp: tower?.towerProp,
    towerPropStr: tower?.towerPropStr,
    major,
    opid,
    auto_flight: 0,
    uav_code,
    patrolTypeName,
  }
}

/** The flights that were made without a network, and their upload once there is one. */
export function offlineRecordsCtrl({ province }: { province: boolean }) {
  const upload = flightUploader(offlineUpload)
  /** What else the pilot has noted without a network: it is sent after the flights. */
  const followUps = province
    ? { label: '杆塔校验', count: countWaitingChecks, send: uploadTowerCheckData }
    : { label: '部件顺序', count: () => partOrders.count({ user_id: context.user.id }), send: uploadTowerParts }

  async function removeFromPhone(records: FlightRecord[]) {
    // a city's photos stay on the phone
    await deleteRecords(records, province ? bothFiles : [])
    if (province) await deleteFinishPlanTask(records)
  }
  async function uploadDatas_new(chosen: FlightRecord[]) {
    if (context.internetStatus === false) return alert('网络异常', '网络连接已经断开,无法上传!')
    // an earlier run may have sent all flights, but not the follow-ups
    const onlyFollowUps = !screen.list.rows.length && (await followUps.count()) > 0
    if (!chosen.length && !onlyFollowUps) return alert(title, '请选择需要上传的巡视记录？')
    const base = await pictureBase()
    // he may only wait for a fresh battery
    const emphasis = chosen.every(isFinished) ? undefined : '有杆塔还未飞完，上传后不能接着飞，只能重新飞行！'
    if (!(await confirm(title, '确定进行数据上传吗？', { emphasis }))) return
    // 2: the full photos; these flights send no thumbnails ahead
    const end = await upload(chosen, { kind: 2, base })
    if (end !== 'done') return screen.whenStopped(end)
    try {
      await removeFromPhone(await deletable(chosen))
      // said before the follow-ups are sent, as one of them may fail
      if (chosen.length) void alert(title, '数据上传成功！')
      await followUps.send()
      if (!chosen.length && !(await followUps.count())) void alert(title, '数据上传成功！')
    } finally {
      await screen.whenFinished()
    }
  }
  async function jixuXiazai(chosen: FlightRecord[]) {
    if (!(await confirmDownload(chosen.some(needsDownload)))) return
    // the stored parameters may name the kind of an earlier flight
    const machine = storedMachine({ offlineFlag: 1, patrolTypeStatus: undefined })
    if (!machine) return
    const entries = await downloadEntries(await Promise.all(chosen.map(towerEntry)))
    // 2: these flights go on, no new one begins
    await fly('continueDownload', { ...machine, type: 2, ops: entries, towers: entries })
    await screen.whenFinished()
  }
  async function deleteHandRecord(record: FlightRecord) {
    if (!(await confirmFlyAgain(record))) return
    await reopenTower(record)
    await removeFromPhone([record])
    await screen.whenFinished()
    showToastTop('删除成功！')
    if (context.internetStatus === false) return
    // "同步已飞杆塔" may have reported the flight: the tower would count as flown, and nobody would fly it
    const answer = await orNothing(updatePlanDayStatus(record, true))
    if (isFinished(record) && !ok(answer, '0'))
      void alert('重新巡视', '线上计划中该杆塔可能仍为已巡视，请联网核对后再飞。')
    // as after an upload, the position checks that wait are sent too; then their number over the list is counted anew
    await uploadTowerCheckData().finally(screen.list.list.renew)
  }
  async function clearInvalidImg() {
    if (!(await confirm('清除无效图片', '是否清除记录中那些无效/不存在的图片?', { ok: '是', cancel: '否' }))) return
    await flight.clearInvalidImages().catch(rethrowFault)
    await screen.whenFinished()
  }

  const screen: RecordList = flightRecordList({
    title: '离线机巡记录',
    // `spare_tab1`: flown without a network
    async records() {
      const flown = await myFlights({ spare_tab1: '1' })
      return province ? finishedOrLeft(flown) : flown
    },
    async waiting() {
      // all that waits on this phone is counted: also flights that were made online, which have a list of their own
      const due = (await myFlights()).filter(
        record => isFinished(record) && (flownOffline(record) || !record.spare_tab1),
      )
      const followUpCount = await followUps.count()
      return [
        { label: '待上传记录', count: due.length },
        { label: '图片', count: countPhotos(due, 'full') },
        ...(followUpCount ? [{ label: followUps.label, count: followUpCount }] : []),
      ]
    },
    lacksPhotos: needsDownload,
    // a city's pilot may also send a flight that he gives up halfway
    offered: record => !province || isFinished(record),
    offline: true,
    onePerTower: true,
    // "全选" leaves out records that have photos without a part
    inAll: record => !record.photos.noPart,
    open: uavRecordItem =>
      goto(province ? 'uavProvincialRecordDetail_offline' : 'jxUavDetail_offline', { uavRecordItem }),
    actions: record => [province && { label: '删除', look: 'danger', run: () => deleteHandRecord(record) }],
    corner: () => (province ? { label: '清除无效图片', run: clearInvalidImg } : undefined),
    // the flights may have gone up, or none was made: what else waits can be sent all the same
    buttons: () => [
      !screen.list.rows.length &&
        screen.waiting.value.some(({ label }) => label === followUps.label) && {
          label: title,
          look: 'main',
          run: () => uploadDatas_new([]),
        },
    ],
    tickActions: (chosen, _tab, records) => [
      records.some(needsDownload) && { label: '继续下载', run: () => jixuXiazai(chosen) },
      { label: title, look: 'main', run: () => uploadDatas_new(chosen) },
    ],
  })
  return screen
}
