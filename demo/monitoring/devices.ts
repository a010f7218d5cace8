/*
 * Answers for the tower cameras: their pictures, the patrol that looks through them, and the
 * warnings sent on from them. Devices come from deviceStore; pictures and the patrolled map are
 * the state kept here, linked by equipId. Most lists narrow the devices or pictures to what the
 * user may see, then filter and page them. Marking a picture as patrolled moves its camera between
 * the two patrol lists and raises its office's rate. Dates are compared as text, which works
 * because they are written year first with leading zeros.
 */
import type { Device } from '@/modules/guarding/monitoring/devices'
import { type Answers, type Handler, no, page, yes } from '../answers'
import { daysAgo } from '../detection/store'
import { addMenus } from '../menus'
import { now } from '../patrol/patrol'
import { officeName } from '../statistics/due'
import { part, type World } from '../world'
import { deviceOf, devices } from './deviceStore'
import { sceneFile, scenes } from './scenes'
import { raiseWarning, warningOf } from './warnings'

addMenus(
  '线路监控',
  1500,
  ['微拍巡视', 'transPictureInfoIndex'],
  ['实时图像', 'transPictureInfo'],
  ['历史图像', 'transHistoryPictureInfo'],
)

type Params = Record<string, string>
interface StoredPicture {
  id: string
  equipid: string
  filepath: string
  /** The second at which it was taken. */
  rtime: string
  status: string
}

/** Two pictures a day of each camera, over the last ten days; the newest first. */
const pictures = part(world =>
  Array.from({ length: 20 }, (_, at) => at).flatMap(at =>
    devices(world)
      .filter(device => !device.offline)
      .map(({ equipId }, place): StoredPicture => {
        // Puts something in the corridor in about one picture of eleven. Camera 1 gets it at at =
        // 5, since 5 * 3 + 1 = 16 and 16 % 11 = 5; scenes[1 + 1] is then 'fire'. The index runs
        // from 1 to 3 and so never picks 'clear'.
        const scene = (at * 3 + place) % 11 === 5 ? scenes[1 + (place % 3)] : 'clear'
        // Runs backwards in time: at = 0 is today 06, 1 is yesterday 16, 2 is yesterday 06, and 19
        // is ten days ago 16. The camera's place sets the minute, which stays a valid one up to
        // place 49.
        const rtime = `${daysAgo(Math.ceil(at / 2))} ${at % 2 ? '16' : '06'}:${String(place + 10)}:00`
        return {
          id: `pic-${equipId}-${at}`,
          equipid: equipId,
          filepath: sceneFile(scene),
          rtime,
          status: statusOf(scene),
        }
      }),
  ),
)
const statusOf = (scene: string) => (scene === 'clear' ? '1' : '2')

/** The devices that were patrolled in this cycle, each with the picture that was looked at. */
const patrolled = part(
  world =>
    new Map(
      devices(world)
        .filter((device, at) => !device.offline && at % 4 === 1)
        .map(device => [device.equipId, `pic-${device.equipId}-0`]),
    ),
)
/** A cycle is half a month. */
function cycle() {
  // The first half of the month runs up to day 15: on the 15th the cycle starts on the 1st, on the
  // 16th it starts that day.
  const [today, month] = [daysAgo(0), daysAgo(0).slice(0, 7)]
  return Number(today.slice(8)) < 16 ? [`${month}-01`, `${month}-15`] : [`${month}-16`, `${month}-31`]
}
/**
 * The start alone decides; the end of the cycle serves the text shown to the user.
 */
const inCycle = ({ rtime }: StoredPicture) => rtime >= cycle()[0]

/** Linemen see the cameras of their team's lines, all others those of the company. */
const seenBy = (world: World, userId: string, { officeId }: Device) => {
  const team = world.person(userId)?.office.id
  return !world.lines.some(line => line.officeId === team) || officeId === team
}
const devicesFor = (world: World, { userId, lineId }: Params) =>
  devices(world).filter(device => seenBy(world, userId, device) && (!lineId || device.lineId === lineId))

/**
 * Makes a handler out of a picture test, so that the recent, historical and current-cycle lists
 * share their checks, visibility rule and paging. The test also receives the request's parameters,
 * which the historical list needs for its date.
 */
const pictureList =
  (passes: (picture: StoredPicture, params: Params) => boolean): Handler =>
  (params, world) => {
    const { nowUserId, currentPage, equipid } = params
    if (!nowUserId || !currentPage) return no('参数不完整', '0')
    const rows = pictures(world).flatMap(picture => {
      // Cannot be missing: pictures are made from the devices, and a snapshot is added only for a
      // device that was found.
      const device = deviceOf(world, picture.equipid)!
      // Returning an empty array drops the picture, so flatMap filters and maps in one pass.
      if (!seenBy(world, nowUserId, device) || !passes(picture, params)) return []
      if (equipid && equipid !== picture.equipid) return []
      const { name: equipName, lineName, towerNo, towerId } = device
      return { ...picture, dataid: picture.id, equipName, lineName, towerNo, towerId }
    })
    return page(rows, currentPage, 10, '1')
  }

/** What the cameras on the towers have sent, and the patrol that looks through it. */
export const answers: Answers = {
  'GET /trans/findAllLineListForUser': (params, world) => ({
    lineList: world.lines
      .filter(line => devicesFor(world, params).some(one => one.lineId === line.id))
      .map(({ id, name: lineName }) => ({ id, value: id, lineName })),
  }),
  'GET /trans/findMsEquiplinetxListForUser': (params, world) => ({ t: devicesFor(world, params) }),
  'GET /trans/findMsEquiplinetxListForUserTrans': (params, world) => ({
    t: params.lineId ? devicesFor(world, params) : undefined,
  }),
  'GET /trans/transPictureInfo': pictureList(({ rtime }) => rtime >= daysAgo(2)),
  'GET /trans/transPictureHis': pictureList(({ rtime }, params) => {
    const [taken] = rtime.split(' ')
    // The stored day loses its leading zeros before the comparison: 2024-05-03 becomes 2024-5-3,
    // the form in which the request must name it.
    return taken.split('-').map(Number).join('-') === params.rtime
  }),
  'GET /trans/transPictureInfoForYJDX': pictureList(inCycle),
  'GET /trans/transPictureDetail'({ equipid }, world) {
    const transmission = deviceOf(world, equipid)
    if (!transmission) return no('没有该装置', '0')
    const list = pictures(world).filter(picture => picture.equipid === equipid)
    // Pictures are kept newest first, so these are the latest nine at most. A silent camera has
    // none from the start and gives an empty list.
    return yes({ transmission, list: list.slice(0, 9) }, '1')
  },
  'GET /trans/zhuapai'({ equipid }, world) {
    const device = deviceOf(world, equipid)
    if (!device || device.offline) return no('装置不在线，抓拍失败', '0')
    const taken = { id: world.newId(), equipid, filepath: sceneFile('clear'), rtime: now(), status: '1' }
    // Goes to the front to keep the newest first; the next list or detail request shows it.
    pictures(world).unshift(taken)
    return { status: '1', flag: '抓拍指令已下发，请稍后刷新查看' }
  },
  'GET /trans/findOfficeAndEmpList'(_, world) {
    const offices = [...new Map(world.people.map(({ office }) => [office.id, office])).values()]
    const staff = (id: string) => world.people.filter(person => person.office.id === id)
    return yes(
      offices.map(({ id, name }) => ({
        id,
        name,
        userList: staff(id).map(person => ({ id: person.id, empName: person.empName, checked: false })),
      })),
      '1',
    )
  },
  'GET /trans/weiPaiTuiSong'({ equipid, filepath, userIds = '', empId }, world) {
    // An id that matches nobody is dropped, and the push fails only when no receiver is left.
    const receivers = userIds.split(',').flatMap(id => world.person(id) ?? [])
    if (!deviceOf(world, equipid) || !filepath || !receivers.length || !empId) return no('推送失败', '0')
    raiseWarning(world, { equipid, filepath }, receivers)
    return { status: '1', flag: `已推送给${receivers.map(person => person.empName).join('、')}` }
  },

  'GET /trans/findMsEquiplinetxListForUserTransPage'(params, world, { origin }) {
    const { pageNo, pageSize, sortType, inputSearch = '', towerId } = params
    if (!pageNo || !sortType) return no('参数不完整', '0')
    const found = devicesFor(world, params).filter(
      one =>
        patrolled(world).has(one.equipId) === (sortType === '1') &&
        (!towerId || one.towerId === towerId) &&
        `${one.lineName}${one.towerNo}${one.name}`.includes(inputSearch),
    )
    const rows = found.map(one => {
      const warning = warningOf(world, one.equipId)
      // The row takes the warning's id if the camera has one, else its equipId. Without a warning,
      // picFilePath stays undefined.
      return { ...one, id: warning?.id ?? one.equipId, picFilePath: warning && `${origin}/static${warning.filepath}` }
    })
    const { status, t } = page(rows, pageNo, pageSize, '1')
    return { status, t: { ...t, pageNo, pageSize }, params1: `本巡视周期：${cycle().join(' 至 ')}` }
  },
  'POST /trans/reportXunshiEquip'(params, world) {
    const device = deviceOf(world, params.equipId)
    const required = ['officeId', 'equipUserId', 'equipUserName', 'lineId', 'towerId', 'towerNo', 'reportUserId']
    if (required.some(key => !params[key])) return no('上报失败，参数不完整')
    // the name was decoded once with the form; this second decoding takes a plus for a blank
    const name = decodeURIComponent(decodeURIComponent(params.equipName ?? '').replaceAll('+', ' '))
    if (!device || device.name !== name) return no('上报失败，没有该装置')
    device.haveReportFlag = '1'
    return yes(undefined, '1')
  },
  'GET /trans/xunShiNoPict'({ towerId }, world) {
    const device = devices(world).find(one => one.towerId === towerId)
    // With no camera at the tower the id is undefined, no picture matches, and the answer is the
    // same as for a camera without pictures.
    const has = pictures(world).some(picture => picture.equipid === device?.equipId && inCycle(picture))
    return has ? { status: '0' } : { status: '1', flag: '该装置在当前巡视周期内没有图片' }
  },
  'GET /trans/xunshi'({ towerId, recordId, weipaiFilePath }, world) {
    const picture = pictures(world).find(one => one.id === recordId)
    const device = deviceOf(world, picture?.equipid)
    // The picture must come from the camera at the given tower; otherwise nothing is marked.
    if (!picture || !weipaiFilePath || device?.towerId !== towerId) return no('巡视标记失败', '0')
    // Checked before the entry is set, so the picture marked first stays the one on record.
    if (patrolled(world).has(picture.equipid)) return no('该装置在当前巡视周期内已巡视', '0')
    patrolled(world).set(picture.equipid, picture.id)
    return yes(undefined, '1')
  },
  'GET /trans/weipaiDeviceCount': ({ officeId }, world) => ({
    list: [...new Set(devices(world).map(device => device.officeId))]
      .filter(id => !officeId || id === officeId)
      .map(id => {
        const cameras = devices(world).filter(device => device.officeId === id)
        // The office ids are taken from the devices, so each office has at least one camera and
        // the rate never divides by zero. Two patrolled out of seven give 28.6%.
        const first = cameras.filter(one => patrolled(world).has(one.equipId)).length
        const xunshiRate = `${((100 * first) / cameras.length).toFixed(1)}%`
        return {
          officeName: officeName(id),
          xunShiSum: cameras.length,
          firstXunshi: first,
          secondXunshi: 0,
          xunshiRate,
        }
      }),
  }),
}
