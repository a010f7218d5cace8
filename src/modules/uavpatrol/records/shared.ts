import { context } from '@/core/context'
import { alert, confirm, loading, openPopup, showToastTop } from '@/core/feedback'
import { confirmDownload, downloadEntries, fly, type Machine, storedMachine } from '@/domain/flight/machine'
import { type RecordList, reportsOf, type Waiting } from '@/domain/flight/recordList'
import { deleteRecords } from '@/domain/flight/removal'
import { type FlightRun, isFinal, pictureBase, type UploadKind } from '@/domain/flight/upload'
import {
  dangersOf,
  flightDangers,
  type FlightRecord,
  flownOffline,
  isFinished,
  myFlights,
  needsDownload,
} from '@/domain/local/flights'
import { flight } from '@/plugins/flight'
import { rethrowFault } from '@/plugins/phone'

// What all lists of flights that were made online share.

const uploadTitles = { 1: '记录上传', 2: '数据上传' } as const

/** The user's flights of one type. Those that were made without a network go up from a list of their own. */
export const onlineFlights = async (flightType: string) =>
  (await myFlights({ flightType })).filter(record => !flownOffline(record))

/**
 * Asks the user before an upload; nothing when he gives it up. With `cards`, photos may be read off the drone's card.
 */
export async function beginUpload(chosen: FlightRecord[], kind: UploadKind, { cards }: { cards: boolean }) {
  const title = uploadTitles[kind]
  if (!chosen.length) return void alert(title, '请选择需要上传的巡视记录？')
  const base = await pictureBase()
  const card = cards
    ? await flight.photoFolder(chosen.map(record => record.id).join(',')).catch(rethrowFault)
    : undefined
  const onDrone = chosen.filter(record => record.photos[isFinal(record, kind) ? 'noFull' : 'noFile'])
  const lacksCard = cards && !card && onDrone.length > 0
  const goesOn = lacksCard
    ? await askWithoutCard(onDrone)
    : await confirm(title, '确定进行上传吗？', { emphasis: whatGoes(chosen, kind) })
  return goesOn ? ({ kind, base, card } satisfies FlightRun) : undefined
}
/** The two uploads differ in what goes up, and in whether the record stays on the phone. */
function whatGoes(chosen: FlightRecord[], kind: UploadKind) {
  const withFullPhotos = chosen.filter(record => isFinal(record, kind)).length
  const small = '只上传缩略图，记录保留在手机中，部件不能再修改'
  const full = '上传原图，完成后记录从手机中移除'
  if (!withFullPhotos) return small
  return withFullPhotos < chosen.length ? `手动飞行：${small}\n自主飞行：${full}` : full
}
async function askWithoutCard(onDrone: FlightRecord[]) {
  // by their names the pilot can untick these records, and send the others
  const which = `\n照片还在无人机上：${onDrone.map(record => record.opobjname).join('、')}`
  if (context.uploadLackPicFlag) return confirm('检测失败', `未检测到外接设备，是否继续上传？${which}`)
  void alert('检测失败', `请检查内存卡是否和设备相连接！${which}`)
  return false
}

/** Has the flight app fetch the photos that are still on the drone. */
export async function continueDownload(screen: RecordList, chosen: FlightRecord[]) {
  const machine = (await confirmDownload(chosen.some(needsDownload))) && storedMachine()
  if (!machine) return
  const records = await downloadEntries(
    chosen.filter(needsDownload).map(({ photos: _, ...record }) => ({
      ...record,
      towerName: record.opobjname,
      lineName: record.line_name,
      uavRecordType: record.flightType,
      towerId: record.opobjid,
      opid: record.id,
      tower_name: record.opobjname,
      opType: record.optype,
      latitude_gps: record.in_wd_gps,
      longitude_gps: record.in_jd_gps,
    })),
  )
  await fly('continueDownload', { ...machine, type: 2, towers: records, ops: records })
  await screen.whenFinished()
}

/** Has the flight app go on with these flights. `continuation` finds what it needs for that. */
export async function continueFlights(
  screen: RecordList,
  chosen: FlightRecord[],
  launch: 'manual' | 'autonomous',
  continuation: (chosen: FlightRecord[]) => Promise<Machine | undefined>,
) {
  if (!chosen.length) return alert('继续巡视', '请选择需要进行继续巡视的记录？')
  if (!(await confirm('继续巡视', '确定继续巡视吗？'))) return
  const machine = await loading(() => continuation(chosen))
  if (!machine) return
  await fly(launch, machine)
  await screen.whenFinished()
}

/**
 * What the question adds for a finished flight of a plan: the flight app has told the server of it, and no request is
 * known by which the main server would list its tower again.
 */
const staysPatrolled = (records: FlightRecord[]) =>
  records.some(record => record.dayTaskId && isFinished(record)) && '计划中该杆塔仍为已巡视，删除后不会重新列为待巡视！'
/** What it adds where defects wait to go up with these records: then only the next flight of the tower takes them along. */
async function strandsDefects(records: FlightRecord[]) {
  const defects = (await Promise.all(records.map(dangersOf))).flat()
  return defects.length > 0 && '有缺陷还未上传，删除后要等再次巡视该杆塔才能上传，建议先上传！'
}
/** Deletes a record with those of its other circuits; their files and defects stay. */
export async function deleteAction(screen: RecordList, record: FlightRecord, title: string) {
  if (record.upload_flag) return showToastTop('已上传的巡视记录不可操作哦')
  const records = screen.withCompanions(record)
  const text =
    records.length > 1
      ? '确认删除此条巡视记录吗？该杆塔为同塔多回，会将该杆塔关联的同塔记录一并删除!'
      : '确定删除本条巡视记录吗？'
  const warnings = [staysPatrolled(records), await strandsDefects(records), await reportsOf(records)].filter(Boolean)
  if (!(await confirm(title, text, { emphasis: warnings.join('\n') }))) return
  await deleteRecords(records)
  await screen.whenFinished()
  showToastTop('删除成功！')
}

/** How many defects `where` finds on the phone. A tap lists all of the user's defects. */
export async function dangersWaiting(where: { flightType?: string } = {}): Promise<Waiting> {
  const mine = { recordUserId: context.user.id }
  const count = await flightDangers.count({ ...mine, ...where })
  async function showDangerDetail() {
    if (!count) return showToastTop('无缺陷记录...')
    await openPopup(() => import('./DangersSheet.vue'), { dangers: await flightDangers.all(mine) })
  }
  return { label: '缺陷', count, tap: showDangerDetail }
}
