/*
 * Works out how far the current month's patrolling has come and answers GET requests with the
 * figures. Tower figures start at `due`, which narrows the month's towers by office, line, voltage
 * and means of patrol; `tally` turns such a list into counts and a rate, `rates` does so for five
 * scopes at once, and `summary` shapes the result by report code. Camera figures start at
 * `cameras`, where a hash of tower and month decides the number of looks, and `looked` adds them
 * up. No result is kept between requests.
 */
import { type Answers, type Handler, no, page } from '../answers'
import { addMenus } from '../menus'
import { type Due, dueTowers, fits, officeName, percentOf } from '../statistics/due'
import type { World } from '../world'
import { chance, dayOf, type Kind, patrolsOf } from './work'

addMenus('任务管理', 640, ['巡视管理', 'xsStatistics'])

type Params = Record<string, string>
export const thisMonth = () => dayOf().slice(0, 7)
/**
 * "1" gives the periodic kind alone and "2" the other two; a missing or different value passes
 * both tests and gives all three.
 */
export const kindsOf = (major?: string): Kind[] => [
  ...(major === '2' ? [] : (['periodic'] as const)),
  ...(major === '1' ? [] : (['special', 'supervision'] as const)),
]
/** A third of the towers are flown. */
export const flown = (towerId: string) => chance(`flown ${towerId}`) < 1 / 3
/** This month's towers of some lines or a station, for one kind of patrol. */
export const due = (
  world: World,
  { officeId, deptId = officeId, lineId, lineIds = lineId, voltageGrade, major, machineFlag }: Params,
) =>
  dueTowers(world, kindsOf(major), thisMonth())
    .filter(tower => fits(deptId, tower.officeId) && fits(voltageGrade, tower.line.voltageGrade))
    .filter(
      tower =>
        (!lineIds || lineIds.split(',').includes(tower.line.id)) &&
        fits(machineFlag, flown(tower.tower.id) ? '1' : '0'),
    )
/**
 * `rate` is a string with two decimals and no percent sign, so callers append the sign where their
 * report wants it.
 */
function tally(towers: Due[]) {
  const done = towers.filter(tower => tower.reached).length
  return { done, rest: towers.length - done, rate: percentOf(done, towers.length).toFixed(2) }
}

// ---- cameras: every twentieth tower has one, whose pictures are looked at twice a month

const xunshiTimes = 2
/**
 * Towers 1, 21, 41 and so on have a camera. The hash times 4 gives 0 to 3 and is capped at 2: 0.3
 * becomes 1 look, 0.8 becomes 3 and then 2. The month is part of the hashed text, so a camera's
 * number holds for a month and may differ in the next.
 */
const cameras = (world: World, { officeId, lineId, towerId, inputSearch = '' }: Params) =>
  world.lines
    .filter(line => fits(officeId, line.officeId) && fits(lineId, line.id))
    .flatMap(line => line.towers)
    .filter(tower => tower.orders % 20 === 1 && fits(towerId, tower.id) && tower.towerName.includes(inputSearch))
    .map(({ id, towerName, lineName, towerNo }) => ({
      towerName,
      lineName,
      deviceName: `通道相机${towerNo}`,
      looks: Math.min(xunshiTimes, Math.floor(chance(`looks ${id} ${thisMonth()}`) * 4)),
    }))
function looked(world: World, params: Params) {
  const all = cameras(world, params)
  // A camera with two looks counts in both figures, so their sum is the number of looks. Cameras
  // with 0, 1 and 2 looks give 2 and 1, which is 3 looks of the 6 wanted.
  const [firstXunshi, secondXunshi] = [1, 2].map(times => all.filter(one => one.looks >= times).length)
  const xunshiRate = `${percentOf(firstXunshi + secondXunshi, all.length * xunshiTimes).toFixed(2)}%`
  return { xunShiSum: all.length, firstXunshi, secondXunshi, threeXunshi: 0, xunshiRate }
}
const cameraFigures: Handler = (params, world) => ({ xunshiTimes, list: [looked(world, params)] })
const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000).toLocaleString('sv').slice(0, 16)
/**
 * One empty entry gives a camera exactly one row with no members added, whatever its looks.
 */
const once = [{}]
/** A list of cameras, with a row for each of the `entries` that a camera has by the number of its looks. */
const cameraList =
  (entries: (looks: number) => object[], member = 'params'): Handler =>
  (params, world) => ({
    ...page(
      cameras(world, params).flatMap(({ looks, ...camera }) => entries(looks).map(entry => ({ ...camera, ...entry }))),
      params.pageNo,
      params.pageSize,
      '1',
    ),
    [member]: xunshiTimes,
  })

// ---- the summary

function rates(world: World, scope: Params) {
  // The names on the left follow the order of the scopes below, so both must change together.
  const [all, zy, zx, uav, foot] = (
    [{}, { major: '1' }, { major: '2' }, { machineFlag: '1' }, { machineFlag: '0' }] as Params[]
  ).map(kind => tally(due(world, { ...scope, ...kind })))
  const { xunShiSum, firstXunshi, secondXunshi, xunshiRate } = looked(world, scope)
  const wpyx = firstXunshi + secondXunshi
  const common = {
    // here `zgts`, `zyzgts` and `zxzgts` are the towers that were not patrolled, in the reports all towers
    zgts: all.rest,
    yxsgts: all.done,
    gtddl: `${all.rate}%`,
    zyxsl: `${zy.rate}%`,
    zxxsl: `${zx.rate}%`,
    uavddl: `${uav.rate}%`,
    rxddl: `${foot.rate}%`,
    wpyx,
    wpzx: xunShiSum * xunshiTimes - wpyx,
    xunshiRate,
  }
  return { all, zy, zx, uav, foot, common }
}
/**
 * What a report code adds to the scope of the main rate in `summary`.
 */
const kindOfCode: Record<string, Params> = {
  3: { machineFlag: '1' },
  4: { machineFlag: '0' },
  5: { major: '1' },
  6: { major: '2' },
}
function summary({ tjtype, officeId, lineIds, voltageGrade }: Params, world: World) {
  if (tjtype === '1') {
    const { all, uav, foot, zy, zx } = rates(world, {})
    // The rows carry no label: the position tells the reader which rate it is. This report covers
    // all lines and leaves the request's filters aside.
    return [{ yxsgts: all.done, wxs: all.rest }, ...[uav, foot, zy, zx].map(({ rate }) => ({ gtddl: `${rate}%` }))]
  }
  const lines = world.lines.filter(
    line =>
      fits(officeId, line.officeId) &&
      fits(voltageGrade, line.voltageGrade) &&
      (!lineIds || lineIds.split(',').includes(line.id)),
  )
  if (tjtype === '7') {
    // The filtered lines decide which offices get a row; the Set keeps one row per office.
    return [...new Set(lines.map(line => line.officeId))].map(id => {
      const { common, zy, zx } = rates(world, { officeId: id })
      return {
        officeId: id,
        officeName: officeName(id),
        yearxssum: patrolsOf(world, { officeId: id }).length,
        ...common,
        zyzgts: zy.rest,
        zyyxsgts: zy.done,
        zxzgts: zx.rest,
        zxyxsgts: zx.done,
      }
    })
  }
  return lines.map(({ id: lineId }) => {
    const { common, zy, zx } = rates(world, { lineId })
    if (tjtype === '2') return { lineId, ...common, zywxs: zy.rest, zyyxs: zy.done, zxwxs: zx.rest, zxyxs: zx.done }
    // `more` is spread last and so wins over the code's own `major`. With code 5 the main rate is
    // of major "1", yet `zxxsl` still counts major "2". With code 3 all three rates are of flown
    // towers.
    const rate = (more?: Params) => tally(due(world, { lineId, ...kindOfCode[tjtype], ...more })).rate
    return { lineId, gtddl: `${rate()}%`, zyxsl: rate({ major: '1' }), zxxsl: rate({ major: '2' }) }
  })
}
/**
 * `pageType` "1" lists the towers that were reached; any other value, or none, lists those still
 * open.
 */
const towersBehind = (params: Params, world: World) =>
  due(world, params)
    .filter(one => one.reached === (params.pageType === '1'))
    .map(({ tower: { towerName, lineName } }) => ({ towerName, lineName }))

export const answers: Answers = {
  'GET /trans/getXsSumTj': (params, world) => (/^[1-7]$/.test(params.tjtype) ? { list: summary(params, world) } : {}),
  'GET /trans/xstowerRecordList': (params, world) =>
    params.pageType ? page(towersBehind(params, world), params.pageNo, params.pageSize, '1') : no('缺少类型'),
  'GET /trans/xunshiForWeiXun': towersBehind,

  'GET /trans/getXsStatistics': cameraFigures,
  'GET /trans/getWeiPaiXunshiStatisticsByOffice': cameraFigures,
  'GET /trans/getWeiPaiXunshiStatisticsByLine'(params, world) {
    const lines = world.lines.filter(line => fits(params.officeId, line.officeId) && fits(params.lineId, line.id))
    // The lines are already filtered by office here, so the line id is enough to find the cameras.
    const rows = lines.map(line => ({ lineName: line.name, xunshiRate: looked(world, { lineId: line.id }).xunshiRate }))
    return { ...page(rows, params.pageNo, params.pageSize, '1'), params: xunshiTimes }
  },
  'GET /trans/getWeiPaiDeviceDetail': cameraList(() => once, 'xunshiTimes'),
  'GET /trans/getWeiPaiYiXunDetail': cameraList(looks =>
    Array.from({ length: looks }, (_, at) => ({ xunshiTime: daysAgo(2 + 9 * at) })),
  ),
  'GET /trans/getWeiPaiWeiXunDetail': cameraList(looks => Array.from({ length: xunshiTimes - looks }, () => ({}))),
}
