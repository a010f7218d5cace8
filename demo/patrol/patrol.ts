/*
 * Runs the patrol of single towers: it lists them by distance, lets a person check in, collects
 * photos and checks out. The check-in makes a visit with status '1', the `olvu` upload adds photos
 * to it, and the check-out sets it to '2' and turns marked photos into danger records. All visits
 * of a world share one list in the order of check-in, and `visitThere` decides which of them
 * speaks for a tower. The clock, the distance order and the check-in limits are exported for the
 * other kinds of patrol.
 */
import type { StoredRecord } from '@/domain/visit/requests'
import { type Answers, type Call, no, yes } from '../answers'
import { baseData } from '../offline/baseData'
import { recordFiles } from '../risk/dangers'
import { openAt, storeDanger } from '../risk/openProblems'
import { addMenus } from '../menus'
import { keepUpload, pictureTypes } from '../session/uploads'
import { dict, extendWorld, part, type Person, type Tower, type World } from '../world'

/** One visit of one person at one tower. */
export interface Visit {
  opid: string
  userid: string
  towerId: string
  /**
   * '1' while the visit goes on, '2' after the check-out.
   */
  opstatus: '1' | '2'
  major: string
  intime: string
  /**
   * Milliseconds, for measuring the stay; `intime` is text for display and for comparing days.
   */
  startedAt: number
  addr: string
  filepath?: string
  /**
   * A photo with a `contentId` shows something abnormal and can become a danger record at the
   * check-out.
   */
  photos: { id: string; typeId: string; filepath: string; isdanger: number; contentId?: string }[]
  remark?: string
  outtime?: string
  /** The day plan that it was made for. */
  dayTaskId?: string
  clips?: { fileid: string; filepath: string; fenmianPath?: string }[]
}
/**
 * New visits go to the end, so `findLast` and `at(-1)` give the latest. Channel visits are kept
 * the other way round.
 */
export const visits = part(() => [] as Visit[])
/** How near one has to be, and how long one has to stay. */
export const rules = { metres: 500, seconds: 5 }

export const now = () => hoursAgo(0)
/**
 * Gives local time in the form '2026-03-09 09:20:00'. The fixed width lets other code compare
 * times as text and take the day from the first ten characters.
 */
export function hoursAgo(hours: number) {
  const at = new Date(Date.now() - hours * 3_600_000)
  // `toISOString` prints UTC, so the time is shifted by the zone first: at UTC+8 the offset is
  // -480 minutes, and subtracting it adds 8 hours.
  return new Date(at.getTime() - at.getTimezoneOffset() * 60_000).toISOString().slice(0, 19).replace('T', ' ')
}
/** The path of an uploaded file as patrol records carry it. */
const keep = (world: World, call: Call) => keepUpload(world, call, 'xunshi').slice(1)

extendWorld(world => {
  world.dictionaries.patrol_unit = dict('1:塔全貌', '2:通道', '3:基础', '4:绝缘子串', '-1:问题反馈')
})
addMenus('巡视', 100, ['日常巡视', 'riChangXunShi'], ['任务巡视', 'qianDaoTaskList'])

pictureTypes.olvu = (path, params, world) => {
  const id = world.newId()
  const { typeId, isdanger, contentId } = params
  // Without a visit of this `opid` the photo is not recorded, but the client still gets an id.
  visits(world)
    .find(visit => visit.opid === params.opid)
    ?.photos.push({ id, typeId, filepath: path.slice(1), isdanger: Number(isdanger) || 0, contentId })
  return { id }
}

const today = (visit: Visit) => visit.intime.slice(0, 10) === now().slice(0, 10)
/** The visit that a tower's row speaks of: one that goes on, the person's own before all, else the latest of today. */
export function visitThere(world: World, towerId: string, userId: string) {
  const there = visits(world).filter(visit => visit.towerId === towerId)
  // These are not limited to today: a visit left open on an earlier day still holds the tower. A
  // colleague's open visit also comes before one's own finished one.
  const goingOn = there.filter(visit => visit.opstatus === '1')
  return goingOn.findLast(visit => visit.userid === userId) ?? goingOn.at(-1) ?? there.findLast(today)
}

/** Every tenth span crosses something. */
const crosses = (towerId: string) => towerId.endsWith('5')

const dangersAt = (world: World, towerId: string) =>
  openAt(world, towerId).map(({ id, dangerRecordType, recordRemarks }) => ({
    id,
    dangerRecordType,
    recordRemarks,
  }))

/**
 * 640.4 gives '640米' and 1520 gives '1.5公里'.
 */
export const distanceText = (metres: number) =>
  metres < 1000 ? `${Math.round(metres)}米` : `${(metres / 1000).toFixed(1)}公里`

/** A tower as the patrol lists show it to a person. */
export function patrolTower(world: World, tower: Tower, me: Person, metres?: number) {
  const visit = visitThere(world, tower.id, me.id)
  const mine = visit?.userid === me.id
  // what a colleague has finished can be looked at
  const record = mine || visit?.opstatus === '2' ? visit : undefined
  const dangers = dangersAt(world, tower.id)
  // `opstatus` is '-1' without a visit. `todayFlag` is '0' only for a visit still open from an
  // earlier day, as `visitThere` returns no finished one that old. A colleague's open visit shows
  // its status and name but no `opId`.
  return {
    ...tower,
    dangers: dangers.length ? dangers : undefined,
    opstatus: visit?.opstatus ?? '-1',
    opId: record?.opid,
    intime: record?.intime,
    todayFlag: !visit || today(visit) ? '1' : '0',
    major: visit?.major ?? '1',
    ismyflag: mine ? '1' : '0',
    opusername: visit && world.person(visit.userid)?.empName,
    opobjid: tower.id,
    towerId: tower.id,
    distance: metres === undefined ? undefined : distanceText(metres),
  }
}
/** Towers by their distance to a GPS point. */
export const byDistance = (world: World, latitude: unknown, longitude: unknown, from = world.towers) =>
  from
    .map(tower => ({ tower, metres: world.metresTo(tower.id, latitude, longitude) }))
    .sort((a, b) => a.metres - b.metres)

/** Place, time and files of a visit. */
export function storedRecord(visit: Visit): { ttop: StoredRecord } {
  // The check-in photo is stored without an id, so one is derived from the visit's: 'x7' gives
  // 'x7-in'. It is left out when no photo was sent.
  const checkIn = visit.filepath ? [{ fileid: `${visit.opid}-in`, filetype: '0', filepath: visit.filepath }] : []
  const photos = visit.photos.map(({ id: fileid, filepath }) => ({ fileid, filetype: '1', filepath }))
  const clips = (visit.clips ?? []).map(clip => ({ ...clip, filetype: '2' }))
  return { ttop: { inXxdz: visit.addr, intime: visit.intime, fileList: [...checkIn, ...photos, ...clips] } }
}

/** Makes a risk record of each photo that shows something abnormal, as many as the check-out has announced. */
function reportRisks(world: World, { userid: recordUserId, towerId: recordTower, photos }: Visit, announced: number) {
  // Unmarked photos are dropped before the count applies: of five photos with three marked, an
  // announced count of 2 reports the first two marked ones.
  for (const { contentId, filepath } of photos.filter(photo => photo.contentId).slice(0, announced)) {
    const id = world.newId()
    // The name of the type becomes the remark; a code that is not in the base data gets a general
    // text instead.
    const content = baseData(world).olvuXsTypes.find(({ id: code }) => code === contentId)
    storeDanger(world, {
      id,
      dangerRecordType: '0',
      recordUserId,
      recordTower,
      recordRemarks: String(content?.name ?? '巡视异常'),
      recordStartTimeStr: now(),
      dangerRange: '4',
      taskDefinitionKey: 'fxsh_simple',
    })
    // `opid` is the id of the danger record here, not of the visit; it ties the photo to the new
    // record.
    recordFiles(world).push({ id: world.newId(), opid: id, kind: 'fxsb', filepath })
  }
}

/** Tower patrol: the lists, the check-in by distance, the photos, the check-out. */
export const answers: Answers = {
  'GET /xunshi/chooseTowerForRiChang': (params, world, { user }) => {
    // `pageNum` is the number of rows and `currentPage` the page, counted from 1: page 2 with 6
    // rows starts at index 6.
    const size = Number(params.pageNum) || 6
    const from = ((Number(params.currentPage) || 1) - 1) * size
    const towers = params.sankuaid === '1' ? world.towers.filter(tower => crosses(tower.id)) : world.towers
    const rows = byDistance(world, params.latitudeBaidu, params.longitudeBaidu, towers)
    // Gives 0 or 1, so that the sort can subtract. Sorting is stable, so within the visited and
    // the unvisited towers the order by distance remains.
    const visited = ({ id }: Tower) => Number(!!visitThere(world, id, user!.id))
    // those that nobody has been to lately come first
    if (params.paixu === '1') rows.sort((a, b) => visited(a.tower) - visited(b.tower))
    return yes(rows.slice(from, from + size).map(({ tower, metres }) => patrolTower(world, tower, user!, metres)))
  },
  'POST /xunshi/getPzlistForSimple': (_params, world) => ({
    t: world.dictionaries.patrol_unit.map(unit => ({ ...unit, required: unit.value === '1' ? '1' : '0' })),
  }),
  'POST /xunshi/getOlvuJobOpForTdkh': ({ id }, world): { ttop?: StoredRecord } => {
    const visit = visits(world).find(one => one.opid === id)
    return visit ? storedRecord(visit) : {}
  },
  'GET /xunshi/checkDistanceFromTower': ({ objId, latitude, lontitude }, world) => {
    const metres = world.metresTo(objId, latitude, lontitude)
    // The exact distance is compared and only the message is rounded: 499.6 m passes, 500 m does
    // not.
    return metres < rules.metres ? yes() : no(`您距离杆塔还有${Math.round(metres)}米，请靠近后再签到`, '1')
  },
  'POST /xunshi/towerSignIn': (params, world, call) => {
    const visit: Visit = {
      opid: world.newId(),
      userid: params.userid,
      towerId: params.opobjid,
      opstatus: '1',
      major: params.major,
      intime: now(),
      startedAt: Date.now(),
      addr: params.addr,
      dayTaskId: params.dayTaskId || undefined,
      filepath: call.files.length ? keep(world, call) : undefined,
      photos: [],
    }
    // Has to be asked before the push, or the new visit would be found as the open one and refuse
    // itself. An open visit of anybody blocks the tower, not just one of the same person.
    const other = visitThere(world, params.opobjid, params.userid)
    if (other?.opstatus === '1') return no('该杆塔正在巡视中', '1')
    visits(world).push(visit)
    return yes({ opid: visit.opid, intime: visit.intime, major: visit.major })
  },
  // the client names a photo by its file, whose name stands behind an id in the path
  'GET /xunshi/deletePic': ({ opid, filepath }, world) => {
    const visit = visits(world).find(one => one.opid === opid)
    // '/a.jpg' loses its first character and then matches a stored path that ends in '-a.jpg'.
    if (visit) visit.photos = visit.photos.filter(photo => !photo.filepath.endsWith(`-${filepath.slice(1)}`))
    return yes()
  },
  'GET /xunshi/changDanger': ({ opid, filepath, isdanger, contentId }, world) => {
    const photos = visits(world).find(visit => visit.opid === opid)?.photos
    // The name is expected without its ending here: '/a' is looked for as '-a.' within the stored
    // path.
    const photo = photos?.find(one => one.filepath.includes(`-${filepath.split('/')[1]}.`))
    // The check-out reads `contentId`, so this decides whether the photo can become a danger
    // record.
    if (photo) Object.assign(photo, { isdanger: Number(isdanger), contentId })
    return { t: photo ? '1' : '0' }
  },
  'GET /task/getUserListByDeptId': ({ id }, world) => ({
    userList: world.people
      .filter(person => person.office.id === id)
      .map(person => ({ id: person.id, empName: person.empName })),
  }),
  'POST /xunshi/towerSignOut': ({ opid, remark, fenxiancount }, world) => {
    const visit = visits(world).find(one => one.opid === opid)
    if (!visit) return no('没有找到巡视记录')
    // After 3.2 of the 5 seconds 1.8 are left, which is rounded up to 2. At 5 seconds the result
    // is 0 and the check-out goes on.
    const left = Math.ceil(rules.seconds - (Date.now() - visit.startedAt) / 1000)
    if (left > 0) return { status: '6', count: left, flag: `巡视时间不足，请在${left}秒后签退` }
    // Runs while the status is still '1', so that a repeated check-out does not report the same
    // photos again.
    if (visit.opstatus === '1') reportRisks(world, visit, Number(fenxiancount) || 0)
    Object.assign(visit, { opstatus: '2', outtime: now(), remark })
    return yes()
  },
  'GET /xunshi/getTeshuquyuGuankongInfo': () => [],
  'POST /xunshi/getOpIdByTowerIdForZYXS': ({ id, userid }, world) => {
    const visit = visitThere(world, id, userid)
    // `visitThere` may return a colleague's visit or a finished one, so both person and status are
    // checked before its id is given out.
    return { t: visit?.userid === userid && visit.opstatus === '1' ? visit.opid : undefined }
  },
  'GET /user/findDangerForQianDao': ({ recordTower, pageSize }, world) => ({
    t: { list: dangersAt(world, recordTower).slice(0, Number(pageSize)) },
  }),
  'GET /xunshi/findKuayueByTowerId': ({ towerId }) =>
    crosses(towerId) ? [{ acrossName: '泉东路', acrossTypeStr: '公路' }] : [],
  'GET /xunshi/getShareInfoFromServer': ({ opid }, world) => {
    const visit = visits(world).find(one => one.opid === opid)
    const person = world.person(visit?.userid ?? '')
    const tower = world.tower(visit?.towerId ?? '')
    // One missing link is enough for an empty answer; the fallbacks above merely let the lookups
    // run without a visit.
    if (!visit || !person || !tower) return ''
    // The position is that of the tower, not of the person at check-in. The stored path gets its
    // leading slash back.
    return {
      lineName: tower.lineName,
      towerNo: tower.towerNo,
      deptName: person.deptName,
      userName: person.empName,
      scsj: visit.intime,
      filepath: visit.filepath && `/${visit.filepath}`,
      url: `/xunshi/share?opid=${visit.opid}`,
      fileremarkname: visit.addr,
      inJdGps: tower.jdgps,
      inWdGps: tower.wdgps,
    }
  },
}
