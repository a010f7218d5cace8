/*
 * Takes in photos and flight records from the phone and gives them back as lists and details.
 * Photos are stored first under a name, and a flight record that comes later refers to them by
 * that name; pathOf joins the two. A record can also mark its plan tower as done and add the
 * dangers found to the risk register. The records function builds the same routes for the main
 * server and the cloud, which share all the stored state. Other modules of the demo read
 * sentFlights and terminatedPlans, so these must stay the single source of what was sent and what
 * was closed.
 */
import type { FlightPost } from '@/domain/flight/assumed'
import { type Answers, type Handler, no, yes } from '../answers'
import { dayPlan } from '../dayplanpatrol/plans'
import { addMenus } from '../menus'
import { dangers, recordFiles } from '../risk/dangers'
import { keepUpload } from '../session/uploads'
import { part, type World } from '../world'

addMenus(
  '无人机',
  320,
  ['计划飞行记录', 'patrolRecordList'],
  ['专业机巡', 'uavTour'],
  ['机巡记录', 'uavRecord'],
  ['定点飞行', 'autoPointFlight'],
  ['自主飞行记录', 'uavAutoFlightRecord'],
)
addMenus('省级机巡', 380, ['省级飞行记录', 'provincePatrolRecordList'])

/** The photos that have come, by the names that they were given; a second one under a name replaces the first. */
const flightPictures = part(() => new Map<string, { path: string; fields: Record<string, string> }>())
/** The flights that the servers have. */
export const sentFlights = part(world =>
  ['u-chenfei', 'u-gaolin'].map((opuserid, at): FlightPost => {
    // Both sample flights were flown over the same tower, the twentieth of the second line.
    const { id: opobjid, towerName: opobjname } = world.lines[1].towers[19]
    // The Swedish locale writes dates as year-month-day, which the string comparisons in list
    // depend on; the flights are dated 24 hours back.
    const day = new Date(Date.now() - 86_400_000).toLocaleDateString('sv')
    // Part codes 1 and 2 agree with the ids of these names in the library of photos.ts. No stored
    // photo is needed for the name sample, since pathOf has a fallback.
    const photos = ['塔全貌', '绝缘子串'].map((partname, code) => ({
      id: `sent-${at + 1}-${code}`,
      imgName: 'sample',
      partCode: String(code + 1),
      partname,
    }))
    const times = { intime: `${day} 10:02:00`, outtime: `${day} 10:09:30` }
    const rest = { uploadType: 2 as const, fileFolder: '', points: [], dangers: [] }
    return {
      id: `sent-${at + 1}`,
      opobjid,
      opobjname,
      opuserid,
      flightType: '1',
      opstatus: '2',
      photos,
      ...times,
      ...rest,
    }
  }),
)
/** The plans whose airspace is terminated: their towers cannot be flown again. */
export const terminatedPlans = part(() => new Set<string>())
/**
 * Keyed by tower id, so a newly sent order of parts replaces the tower's earlier one.
 */
export const partOrders = part(() => new Map<string, string>())
export const towerChecks = part((): Record<string, string>[] => [])

/**
 * The id is that of the tower's entry in the plan, not of the tower itself. Gives undefined when
 * the plan or the entry is not found.
 */
const planTower = (world: World, dayTaskId?: string, id?: string) =>
  dayPlan(world, dayTaskId)?.towers.find(tower => tower.id === id)

const uploadImages: Handler = (fields, world, call) => {
  if (!call.files.length || !world.tower(fields.opobjid) || !world.person(fields.userid)) return { resultInfo: 'error' }
  // The phone may choose the name; otherwise a new one is made. It goes back in the answer because
  // the flight record has to quote it to find the photo again.
  const imgName = fields.refilenme || `${world.newId()}.jpg`
  flightPictures(world).set(imgName, { path: keepUpload(world, call, 'uav'), fields })
  // The folder sent by the phone is kept only when isIndexOne is 1; otherwise the folder is
  // derived from the tower id.
  const fileFolder = fields.isIndexOne === '1' && fields.fileFolder ? fields.fileFolder : `uav/${fields.opobjid}`
  return { resultInfo: 'success', imgName, fileFolder }
}

const uploadFlightRecord =
  (success: string): Handler =>
  (_params, world, { json }) => {
    const record = json as FlightPost
    if (!record.id || !world.tower(record.opobjid ?? '') || !world.person(record.opuserid ?? '')) return no('上传失败')
    const all = sentFlights(world)
    const at = all.findIndex(one => one.id === record.id)
    // A record sent again under the same id takes the place of the old one, so a retry by the
    // phone does not list the flight twice.
    if (at < 0) all.unshift(record)
    else all[at] = record

    const tower = planTower(world, record.dayTaskId, record.dayTaskTowerId)
    // Only raises the mark: a record with another opstatus leaves a tower that is already done as
    // it was.
    if (tower && record.opstatus === '2') tower.done = true
    for (const { id, photos, recordTower = '', recordUserId = '', ...danger } of record.dangers) {
      // A danger already registered is skipped with its photos, so sending the record again
      // neither duplicates it nor resets what has happened to it since.
      if (dangers(world).some(one => one.id === id)) continue
      const { dangerRecordType = '2', recordRemarks = '', recordStartTimeStr = '', dangerScale = '1' } = danger
      dangers(world).unshift({
        id,
        recordTower,
        recordUserId,
        dangerRecordType,
        recordRemarks,
        recordStartTimeStr,
        dangerScale,
        dangerRange: dangerScale,
        taskDefinitionKey: 'fxsh_simple',
      })
      // The path is looked up now and stored, so a danger's photo has to be uploaded before the
      // record; one that comes later leaves the fallback picture here. getPatrolDetail looks paths
      // up at each request instead.
      for (const { imgName } of photos)
        recordFiles(world).push({ id: world.newId(), opid: id, kind: 'fxsb', filepath: pathOf(world, imgName) })
    }
    return { status: success, flag: '上传成功' }
  }
const pathOf = (world: World, imgName: string) => flightPictures(world).get(imgName)?.path ?? '/img/photo.jpg'

const list: Handler = ({ lineId, opobjid, uavRecordType, planType, startDateStr, endDateStr, opuserid }, world) => {
  // A filter that was not sent lets everything through; one that was sent must match exactly.
  const fits = (wanted: string | undefined, value?: string) => !wanted || wanted === value
  const found = sentFlights(world).filter(flight => {
    const day = flight.intime?.slice(0, 10) ?? ''
    return (
      flight.opuserid === opuserid &&
      fits(lineId, world.tower(flight.opobjid!)!.lineId) &&
      fits(opobjid, flight.opobjid) &&
      fits(uavRecordType, flight.flightType) &&
      fits(planType, dayPlan(world, flight.dayTaskId)?.planType) &&
      day >= (startDateStr || day) &&
      day <= (endDateStr || day)
    )
  })
  const rows = found.map(({ id: opid, opobjname, intime, outtime, opusername, flightType }) => ({
    opid,
    opobjname,
    intime,
    outtime,
    opusername,
    uavRecordType: flightType,
  }))
  // The rows are not paged, so count is the full number of matches.
  return { t: rows, count: rows.length }
}
/** The cloud answers whole addresses, the main server a base beside each path. */
const getPatrolDetail =
  (whole: boolean): Handler =>
  ({ opid }, world, { origin }) => {
    // An unknown flight falls back to an empty object, which gives no rows instead of an error.
    const { photos = [], intime, outtime, opobjname } = sentFlights(world).find(flight => flight.id === opid) ?? {}
    const currentUrl = `${origin}/static`
    const rows = photos.map(({ id, imgName, partCode, partname }) => ({
      id,
      intime,
      outtime,
      towerName: opobjname,
      typeId: partCode,
      partname,
      ...(whole ? { filepath: currentUrl + pathOf(world, imgName) } : { filepath: pathOf(world, imgName), currentUrl }),
    }))
    return { t: rows }
  }

/** Asked by the flight app after each flight, and by the client when a pilot declares a tower done. */
const updateTaskDayTower: Handler = ({ dayTaskId, id, opid, status, flightType }, world) => {
  const tower = planTower(world, dayTaskId, id)
  if (!tower) return no('计划杆塔不存在')
  // Replaces the whole flight, so a request without opid wipes the one known before; the handler
  // for this route in towers.ts puts it back. Any status but 2 also takes away the done mark.
  Object.assign(tower, { done: status === '2', flight: { opid, flightType } })
  return yes()
}

/**
 * The cloud flag changes two things: the code that reports success, 0 for the cloud and 1 for the
 * main server, and whether photo addresses are whole.
 */
const records = (path: string, cloud: boolean): Answers => ({
  [`POST ${path}/uploadImages`]: uploadImages,
  [`POST ${path}/handUploadImages`]: uploadImages,
  [`POST ${path}/uploadFlightRecord`]: uploadFlightRecord(cloud ? '0' : '1'),
  [`POST ${path}/list`]: list,
  [`GET ${path}/getPatrolDetail`]: getPatrolDetail(cloud),
  [`GET ${path}/findLine`]: (_params, world) => ({ t: world.lines.map(({ id, name }) => ({ id, lineName: name })) }),
  [`GET ${path}/findTowerByLine`]: ({ lineId }, world) => ({
    t: world.towers.filter(tower => tower.lineId === lineId).map(({ id, towerNo }) => ({ id, towerNo })),
  }),
})
const saveCheck: Handler = (fields, world, call) => {
  if (!world.tower(fields.towerId) || !fields.nowLongitudeGps || !fields.nowLatitudeGps) return no('校验失败')
  // The picture is optional; the tower and the measured position are not.
  towerChecks(world).push({ ...fields, picture: call.files.length ? keepUpload(world, call, 'check') : '' })
  return yes()
}

export const answers: Answers = {
  ...records('/patrolRecord', false),
  'POST /machine/uploadImages': uploadImages,
  'POST /offLineTaskDay/uavOfflineUploadImages': uploadImages,
  'POST /flightTaskDay/updateTaskDayTower': updateTaskDayTower,
  'POST /towerParts/uploadLXTowerParts'({ towerId, towerParts }, world) {
    if (!world.tower(towerId) || !towerParts) return no('保存失败', '0')
    partOrders(world).set(towerId, towerParts)
    return yes(undefined, '1')
  },
}
export const cloudAnswers: Answers = {
  ...records('/plantask/app/patrolRecord', true),
  'POST /plantask/app/offLine/uavOfflineUploadImages': uploadImages,
  'POST /plantask/app/flightTaskDay/updateTaskDayTower': updateTaskDayTower,
  'POST /plantask/app/patrolRecord/updatePlanDayStatus'({ dayTaskId, id }, world) {
    // Must come before the reset, since a tower of a terminated plan may not be opened again.
    if (terminatedPlans(world).has(dayTaskId)) return no('空域已终结', '7')
    // Without done and flight the tower falls back into tab 0, to be flown. An entry that is not
    // found changes nothing, yet the answer is still yes.
    Object.assign(planTower(world, dayTaskId, id) ?? {}, { done: false, flight: undefined })
    return yes()
  },
  'POST /base/app/uploadCheckTowerImage': saveCheck,
  'POST /base/app/saveCheckTowerData': saveCheck,
}
