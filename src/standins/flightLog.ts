import { context } from '@/core/context'
import { uavdb } from '@/core/database'
import { getNowFormatDate } from '@/core/dates'
import { request } from '@/core/http'
import { makeId } from '@/core/ids'
import { partnerId } from '@/domain/flight/circuits'
import type { Machine } from '@/domain/flight/machine'
import {
  fileUrl,
  flightPhotos,
  flightPoints,
  type FlightRow,
  flights,
  flownOffline,
  hasFile,
} from '@/domain/local/flights'
import { planTowers } from '@/domain/local/plans'
import { files } from '@/plugins/files'

// Plays the flight app: writes what that would write into `uavdb`, the phone's database of flights. The app is handed a
// `Machine`, which names the towers to fly or the records to go on with.

/** "1" by hand, "2" on a route. */
export type FlightType = '1' | '2'
/** What a record's `opstatus` says of its flight. */
const opstatus = { unfinished: '1', finished: '2' }
/** How a flight went. */
export interface Conduct {
  /** The last tower was not flown to its end. */
  unfinished: boolean
  /** The photos are still on the drone, and not on the phone. */
  leftOnDrone: boolean
  /** Each tower has one photo more, which shows none of its parts. */
  withoutPart: boolean
}
/** Draws a picture of a tower's part, `width` pixels wide. */
export type Painter = (tower: string, part: string, width: number) => Promise<Blob>

interface Part {
  value?: string
  label?: string
}
/** A tower or a record as it is handed over: the screens name its members in several ways. */
export type Entry = Partial<
  Record<
    | 'id'
    | 'opid'
    | 'towerId'
    | 'towerid'
    | 'tower_name'
    | 'towerName'
    | 'towerNo'
    | 'line_name'
    | 'lineName'
    | 'longitude_gps'
    | 'latitude_gps'
    | 'major'
    | 'ttshFlag'
    | 'ttshIds'
    | 'dayTaskId'
    | 'dayTaskTowerId'
    | 'patrolTypeName',
    string
  >
> & { opParts?: Part[]; pointList?: { partRuleId?: string; partRuleName?: string }[]; offlineFlag?: number }
export const entriesOf = ({ ops, towers }: Machine) => (ops ?? towers ?? []) as Entry[]
export const nameOf = (entry: Entry) => entry.tower_name ?? entry.towerName ?? entry.towerNo ?? entry.towerid ?? ''

const card = 'drone/card'
const bare = (address: string) => address.replace(/^file:\/\//, '')
const partsOf = ({ opParts, pointList }: Entry): Part[] =>
  opParts ??
  pointList?.map((point, at) => ({ value: point.partRuleId ?? String(at + 1), label: point.partRuleName })) ??
  []

function newRecord(entry: Entry, { config = {} }: Machine, flightType: FlightType, intime: string): FlightRow {
  const { id: opuserid, empName: opusername, deptId: dept_id, companyId: company_id } = context.user
  const { longitude_gps: jd, latitude_gps: wd, ttshFlag, ttshIds, dayTaskId } = entry
  const asText = (value: unknown) => (value == null ? undefined : String(value))
  return {
    id: makeId(),
    opobjid: entry.towerId ?? entry.towerid ?? entry.id,
    opobjname: nameOf(entry).split('\n')[0], // that of two circuits has a line break; see `circuitsOf`
    tower_no: entry.towerNo,
    line_name: entry.line_name ?? entry.lineName,
    opuserid,
    opusername,
    dept_id,
    company_id,
    intime,
    flightType,
    ttshFlag,
    ttshIds,
    dayTaskId,
    start_jd_gps: jd,
    start_wd_gps: wd,
    in_jd_gps: jd,
    in_wd_gps: wd,
    out_jd_gps: jd,
    out_wd_gps: wd,
    // the `id` of an entry from a day plan is that of the plan's row for the tower
    dayTaskTowerId: entry.dayTaskTowerId ?? (dayTaskId && entry.id),
    major: entry.major ?? asText(config.major),
    optype: asText(config.optype),
    patrol_type_name: entry.patrolTypeName,
    patrol_type_status: asText(config.patrolTypeStatus),
    spare_tab1: config.offlineFlag || entry.offlineFlag ? '1' : undefined, // flown without a network
    uav_code: 'SIM-0001',
    uav_type: '模拟无人机',
  }
}
/**
 * The record that the flight goes on with, if there is one: that of the entry's `opid`, else, for a flight by hand, the
 * pilot's own unfinished one of the same tower in the plan.
 */
function recordToGoOnWith({ opid, dayTaskTowerId }: Entry, flightType: FlightType) {
  if (opid) return flights.one({ id: opid })
  const isByHand = flightType === '1'
  const ofPilot = { opuserid: context.user.id, opstatus: opstatus.unfinished }
  return isByHand && dayTaskTowerId ? flights.one({ ...ofPilot, dayTaskTowerId }) : undefined
}

/** Draws the photo of a part in two sizes, and keeps both on the phone. */
async function keepOnPhone(name: string, tower: string, part: string, paint: Painter) {
  const keep = async (folder: string, width: number) =>
    bare(await files.save(`drone/${folder}/${name}`, await paint(tower, part, width)))
  return { filepath: await keep('full', 960), smallfile: await keep('small', 240) }
}
async function photograph(record: FlightRow, part: Part, at: number, onDrone: boolean, paint: Painter) {
  const { opobjid, opobjname = '', opuserid, opusername, dept_id, company_id, flightType } = record
  const id = makeId()
  const djfilename = `IMG_${id.slice(0, 8)}.JPG`
  const shown = [opobjname, part.label ?? ''] as const
  if (onDrone) await files.save(`${card}/${djfilename}`, await paint(...shown, 960))
  return {
    id,
    opid: record.id,
    opobjid,
    opobjname,
    opuserid,
    opusername,
    dept_id,
    company_id,
    flightType,
    djfilename,
    lineName: record.line_name,
    towerNo: record.tower_no,
    partcode: part.value,
    partname: part.label,
    taketime: getNowFormatDate(new Date(Date.now() + at * 1000)), // a second apart, which keeps them in order
    airpointid: String(at + 1),
    is_danger: '0',
    jilu_flag: '0',
    ...(!onDrone && (await keepOnPhone(djfilename, ...shown, paint))),
  }
}

/**
 * Two circuits on one structure are flown as one entry, whose name is that of both towers, with a line break between
 * them. With a downloaded plan such an entry is split: each tower gets a record of its own.
 */
async function circuitsOf(entry: Entry, { config = {} }: Machine): Promise<Entry[]> {
  if (!nameOf(entry).includes('\n') || !config.offlineFlag) return [entry]
  const both = await planTowers.all({
    day_task_id: entry.dayTaskId,
    tower_id: [entry.towerId, partnerId(entry)],
    user_id: context.user.id,
  })
  // both towers may have an unfinished record, and the entry's `opid` names only one: they are looked up by their
  // towers
  const begun = { dayTaskId: entry.dayTaskId, opstatus: opstatus.unfinished, opuserid: context.user.id }
  const old = entry.opid ? await flights.all(begun) : []
  return both.map(({ id, tower_id, tower_name, tower_no, line_name, ttsh_ids }) => ({
    ...entry,
    opid: old.find(record => record.opobjid === tower_id)?.id,
    dayTaskTowerId: id,
    towerId: tower_id,
    tower_name,
    towerNo: tower_no,
    line_name,
    ttshIds: ttsh_ids,
  }))
}

/** Flies the towers: a record for each, with a photo of each part that it has none of yet, and a track. */
export async function logFlight(machine: Machine, flightType: FlightType, conduct: Conduct, paint: Painter) {
  const structures = await Promise.all(entriesOf(machine).map(entry => circuitsOf(entry, machine)))
  const intime = getNowFormatDate()
  for (const entry of structures.flat()) {
    const old = await recordToGoOnWith(entry, flightType)
    const record = old ?? newRecord(entry, machine, flightType, intime)
    const isLast = structures.at(-1)!.includes(entry)
    const isUnfinished = conduct.unfinished && isLast
    const taken = (await flightPhotos.all({ opid: record.id })).map(photo => photo.partcode)
    const due = partsOf(entry).filter(part => !taken.includes(part.value))
    const parts: Part[] = isUnfinished ? due.slice(0, 1) : [...due]
    // one photo more, of no part
    if (conduct.withoutPart) parts.push({})
    const photos = []
    for (const part of parts)
      photos.push(await photograph(record, part, taken.length + photos.length, conduct.leftOnDrone, paint))
    const ending = { opstatus: isUnfinished ? opstatus.unfinished : opstatus.finished, outtime: getNowFormatDate() }
    await uavdb.transaction([
      old ? flights.update({ id: old.id }, ending) : flights.insert({ ...record, ...ending }),
      flightPhotos.insert(photos),
      flightPoints.insert(photos.map(() => ({ id: makeId(), opid: record.id }))),
    ])
    await tellServer(machine, { ...record, ...ending })
  }
}
/** With a network the flight app itself tells the server's plan how the flight at each tower has ended. */
async function tellServer({ config = {} }: Machine, record: FlightRow) {
  const { id: opid, dayTaskId, dayTaskTowerId, opstatus: status, flightType } = record
  if (!dayTaskTowerId || flownOffline(record) || typeof config.updateTaskDayTower !== 'string') return
  const params = { dayTaskId, id: dayTaskTowerId, opid, status, flightType }
  await request(config.updateTaskDayTower, { method: 'post', params, quiet: true }).catch(() => {})
}

/** Brings the photos of the machine's records from the drone to the phone. */
export async function fetchPhotos(machine: Machine, paint: Painter) {
  const opid = entriesOf(machine).flatMap(entry => entry.opid ?? [])
  for (const { id, djfilename, opobjname = '', partname = '' } of await flightPhotos.all({ opid, filepath: null })) {
    const paths = await keepOnPhone(djfilename ?? `${id}.JPG`, opobjname, partname, paint)
    await uavdb.transaction([flightPhotos.update({ id }, paths)])
  }
}

/**
 * The folder of the drone's memory card, or "0" if none is connected. This card counts as connected while it holds
 * photos that are not on the phone yet.
 */
export async function cardFolder(opids: string) {
  const photo = await flightPhotos.one({ opid: opids.split(','), filepath: null })
  const address = photo && (await files.find(`${card}/${photo.djfilename}`))
  return address ? bare(address).replace(/\/[^/]*$/, '') : '0'
}

/** Forgets the photos whose files are no longer on the phone, or were marked by the flight app as lost. */
export async function clearInvalidImg() {
  for (const { id, filepath } of await flightPhotos.all({ opuserid: context.user.id })) {
    if (!filepath) continue // still on the drone
    const file = hasFile(filepath) ? await files.read(fileUrl(filepath)).catch(() => undefined) : undefined
    if (!file) await uavdb.transaction([flightPhotos.remove({ id })])
  }
}
