import { type Answers, type Handler, no, page } from '../answers'
import { addMenus } from '../menus'
import { type Due, dueTowers, fits, officeName, percentOf } from '../statistics/due'
import type { Person, World } from '../world'
import { allDangers, allVisits, chance, dayOf, type Kind, within } from './work'

addMenus('任务', 640, ['巡视管理', 'xsStatistics'])

type Params = Record<string, string>
const thisMonth = () => dayOf().slice(0, 7)
const kindsOf = (major?: string): Kind[] => [
  ...(major === '2' ? [] : (['periodic'] as const)),
  ...(major === '1' ? [] : (['special', 'supervision'] as const)),
]
/** A third of the towers are flown. */
const flown = (towerId: string) => chance(`flown ${towerId}`) < 1 / 3
/** This month's towers of some lines or a station, for one kind of patrol. */
const due = (
  world: World,
  { officeId, deptId = officeId, lineId, lineIds = lineId, voltageGrade, major, machineFlag }: Params,
) =>
  dueTowers(world, kindsOf(major), thisMonth())
    .filter(one => fits(deptId, one.officeId) && fits(voltageGrade, one.line.voltageGrade))
    .filter(
      one =>
        (!lineIds || lineIds.split(',').includes(one.line.id)) && fits(machineFlag, flown(one.tower.id) ? '1' : '0'),
    )
function tally(towers: Due[]) {
  const done = towers.filter(one => one.reached).length
  return { done, rest: towers.length - done, rate: percentOf(done, towers.length).toFixed(2) }
}

// ---- cameras: every twentieth tower has one, whose pictures are looked at twice a month

const xunshiTimes = 2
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
  const [firstXunshi, secondXunshi] = [1, 2].map(times => all.filter(one => one.looks >= times).length)
  const xunshiRate = `${percentOf(firstXunshi + secondXunshi, all.length * xunshiTimes).toFixed(2)}%`
  return { xunShiSum: all.length, firstXunshi, secondXunshi, threeXunshi: 0, xunshiRate }
}
const cameraFigures: Handler = (params, world) => ({ xunshiTimes, list: [looked(world, params)] })
const cameraList =
  (wanted: (looks: number) => boolean, member = 'params'): Handler =>
  (params, world) => ({
    ...page(
      cameras(world, params).filter(one => wanted(one.looks)),
      params.pageNo,
      params.pageSize,
      '1',
    ),
    [member]: xunshiTimes,
  })

// ---- the summary

function rates(world: World, scope: Params) {
  const [all, zy, zx, uav, foot] = (
    [{}, { major: '1' }, { major: '2' }, { machineFlag: '1' }, { machineFlag: '0' }] as Params[]
  ).map(kind => tally(due(world, { ...scope, ...kind })))
  const { xunShiSum, firstXunshi, secondXunshi, xunshiRate } = looked(world, scope)
  const wpyx = firstXunshi + secondXunshi
  const common = {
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
const kindOfCode: Record<string, Params> = {
  3: { machineFlag: '1' },
  4: { machineFlag: '0' },
  5: { major: '1' },
  6: { major: '2' },
}
function summary({ tjtype, officeId, lineIds, voltageGrade }: Params, world: World) {
  if (tjtype === '1') {
    const { all, uav, foot, zy, zx } = rates(world, {})
    return [{ yxsgts: all.done, wxs: all.rest }, ...[uav, foot, zy, zx].map(({ rate }) => ({ gtddl: `${rate}%` }))]
  }
  const lines = world.lines.filter(
    line =>
      fits(officeId, line.officeId) &&
      fits(voltageGrade, line.voltageGrade) &&
      (!lineIds || lineIds.split(',').includes(line.id)),
  )
  if (tjtype === '7') {
    return [...new Set(lines.map(line => line.officeId))].map(id => {
      const { common, zy, zx } = rates(world, { officeId: id })
      return {
        officeId: id,
        officeName: officeName(id),
        ...common,
        zyzgts: zy.rest,
        zyyxsgts: zy.done,
        zxzgts: zx.rest,
        zxyxsgts: zx.done,
      }
    })
  }
  return lines.map(({ id: lineId, name: lineName }) => {
    const { common, zy, zx } = rates(world, { lineId })
    if (tjtype === '2')
      return { lineId, lineName, ...common, zywxs: zy.rest, zyyxs: zy.done, zxwxs: zx.rest, zxyxs: zx.done }
    const rate = (more?: Params) => tally(due(world, { lineId, ...kindOfCode[tjtype], ...more })).rate
    return { lineId, lineName, gtddl: `${rate()}%`, zyxsl: rate({ major: '1' }), zxxsl: rate({ major: '2' }) }
  })
}
const towersBehind = (params: Params, world: World) =>
  due(world, params)
    .filter(one => one.reached === (params.pageType === '1'))
    .map(({ tower: { towerName, lineName } }) => ({ towerName, lineName }))

// ---- a department and its people

/** The first day of this week, month or quarter. */
function since(code: string, now = new Date()) {
  const [year, month, day] = [now.getFullYear(), now.getMonth(), now.getDate()]
  return dayOf(
    [new Date(year, month, day + 1 - (now.getDay() || 7)), new Date(year, month), new Date(year, month - (month % 3))][
      Number(code) - 1
    ],
  )
}
const people = (world: World, { deptId, opuserId }: Params) =>
  world.people.filter(one => one.deptId === (deptId ?? world.person(opuserId)?.deptId))
const visitsOf = (world: World, who: Person[], from: string, to?: string) =>
  allVisits(world).filter(visit => who.some(one => one.id === visit.userid) && within(visit.intime, from, to))
const foundBy = (world: World, who: Person[], from = '', to?: string) =>
  allDangers(world).filter(
    danger => who.some(one => one.id === danger.recordUserId) && within(danger.recordStartTimeStr, from, to),
  )
const ways = ['杆塔本体', '廊道巡视', '无人机']
const wayOf = ({ towerId }: { towerId: string }) => (flown(towerId) ? 2 : Number(chance(`way ${towerId}`) < 0.3))
const perWay = (visits: { towerId: string }[]) =>
  ways.map((_, way) => visits.filter(visit => wayOf(visit) === way).length)
const levels = ['一般', '严重', '危急']
const perLevel = (world: World, who: Person[], from: string, type: string) =>
  ['1', '2', '3'].map(
    level => foundBy(world, who, from).filter(one => one.dangerRecordType === type && one.dangerRange === level).length,
  )
const slices = (names: string[], counts: number[]) => names.map((name, at) => ({ name, value: counts[at] }))
function shares(world: World, who: Person[], code: string) {
  return ['1', '2'].flatMap(major => {
    const visits = visitsOf(world, who, since(code)).filter(visit => visit.major === major)
    return [visits.length, slices(ways, perWay(visits))]
  })
}
const byUser =
  (members: string[], count: (world: World, who: Person[], from: string) => number[]): Handler =>
  (params, world) => {
    const who = people(world, params)
    const rows = who.map(one => count(world, [one], since(params.type)))
    if (!rows.flat().some(Boolean)) return { status: '0' }
    const lists = members.map((member, at) => [member, rows.map(row => row[at])])
    return { status: '1', t: { userNameData: who.map(one => one.empName), ...Object.fromEntries(lists) } }
  }
const patrolsByUser = byUser(['bentiData', 'langdaoData', 'wrjData'], (...asked) => perWay(visitsOf(...asked)))
const defectsByUser = byUser(['yibanData', 'yanzhongData', 'weijiData'], (...asked) => perLevel(...asked, '2'))
const me = (world: World, { opuserId }: Params) => world.people.filter(one => one.id === opuserId)

export const answers: Answers = {
  'GET /trans/getXsSumTj': (params, world) => (/^[1-7]$/.test(params.tjtype) ? { list: summary(params, world) } : {}),
  'GET /trans/xstowerRecordList': (params, world) =>
    params.pageType ? page(towersBehind(params, world), params.pageNo, params.pageSize, '1') : no('缺少类型'),
  'GET /trans/xunshiForWeiXun': towersBehind,

  'GET /trans/getXsStatistics': cameraFigures,
  'GET /trans/getWeiPaiXunshiStatisticsByOffice': cameraFigures,
  'GET /trans/getWeiPaiXunshiStatisticsByLine'(params, world) {
    const lines = world.lines.filter(line => fits(params.officeId, line.officeId) && fits(params.lineId, line.id))
    const rows = lines.map(line => ({ lineName: line.name, xunshiRate: looked(world, { lineId: line.id }).xunshiRate }))
    return { ...page(rows, params.pageNo, params.pageSize, '1'), params: xunshiTimes }
  },
  'GET /trans/getWeiPaiDeviceDetail': cameraList(() => true, 'xunshiTimes'),
  'GET /trans/getWeiPaiYiXunDetail': cameraList(looks => looks > 0),
  'GET /trans/getWeiPaiWeiXunDetail': cameraList(looks => looks < xunshiTimes),

  'POST /deptPatrolTJ/deptTypeTowers'({ year, type, nowJiDu, deptId }, world) {
    const [from, to] = [-2, 0].map(step => `${year}-${String(Number(nowJiDu) * 3 + step).padStart(2, '0')}`)
    const planned = dueTowers(world, kindsOf(), from, to).filter(one => one.officeId === deptId)
    const own = world.lines.filter(line => line.officeId === deptId).flatMap(line => line.towers)
    const counted = type === '1' ? planned : planned.filter(one => one.reached)
    const [bentiTowers, langdaoTowers, wrjTowers] = perWay(counted.map(one => ({ towerId: one.tower.id })))
    return {
      t: {
        planXDL: percentOf(counted.length, (type === '1' ? own : planned).length),
        bentiTowers,
        langdaoTowers,
        wrjTowers,
      },
    }
  },
  'POST /deptPatrolTJ/deptQXYHTowers'(params, world) {
    const month = `${params.year}-${params.month.padStart(2, '0')}`
    const found = foundBy(world, people(world, params), month, month)
    const count = (id: string, type: string) =>
      found.filter(one => one.recordTower === id && one.dangerRecordType === type).length
    const towers = [...new Set(found.map(one => one.recordTower))]
    return {
      t: towers
        .map(id => ({ towerName: world.tower(id)?.towerName, qxNums: count(id, '2'), yhNums: count(id, '1') }))
        .filter(row => row.qxNums + row.yhNums),
    }
  },
  'POST /deptPatrolTJ/deptPatrolTowers'(params, world) {
    const [zcPartrolNums, zcData, tsPartrolNums, tsData] = shares(world, people(world, params), params.type)
    return { t: { zcPartrolNums, zcData, tsPartrolNums, tsData } }
  },
  'POST /deptPatrolTJ/deptUserXsTowers': patrolsByUser,
  'POST /deptPatrolTJ/deptUserQxTowers': defectsByUser,
  'POST /deptPatrolTJ/deptUserYhTowers': byUser(['yijiData', 'erjiData', 'sanjiData'], (...asked) =>
    perLevel(...asked, '1'),
  ),

  'POST /deptPatrolTJ/deptUserXsData'(params, world) {
    const [who, from] = [me(world, params), params.type === '1' ? dayOf() : thisMonth()]
    const [bentiNums, langdaoNums, wrjNums] = perWay(visitsOf(world, who, from))
    const defects = perLevel(world, who, from, '2')
    const yhqxAllNums = defects.reduce((sum, count) => sum + count)
    return { t: { deptPatrolTJApp: { bentiNums, langdaoNums, wrjNums, yhqxAllNums }, qxData: slices(levels, defects) } }
  },
  'POST /deptPatrolTJ/deptUserXsTowerData'(params, world) {
    const [zcXsNums, zcXsData, tsXsNums, tsXsData] = shares(world, me(world, params), params.type)
    return { t: { zcXsNums, zcXsData, tsXsNums, tsXsData } }
  },
  'POST /deptPatrolTJ/deptUserMyTowers': (params, world) => ({
    t: due(world, { deptId: me(world, params)[0].deptId, major: '1' }).map(({ tower, reached }) => {
      const last = allVisits(world).findLast(visit => visit.towerId === tower.id)
      const open = allDangers(world).some(
        one => one.recordTower === tower.id && one.dangerRecordType === '2' && one.recordStartTimeStr >= thisMonth(),
      )
      return {
        towerName: tower.towerName,
        towerNo: tower.towerNo,
        planTime: `${thisMonth()}-28`,
        xsTime: last?.intime.slice(0, 10),
        opuserName: last && world.person(last.userid)?.empName,
        isDxs: reached ? '0' : '1',
        isQuexian: open ? '1' : '0',
      }
    }),
  }),
  'POST /deptPatrolTJ/deptUserMyQxList': (params, world) => ({
    t: foundBy(world, me(world, params))
      .filter(one => one.dangerRecordType === '2')
      .map(one => ({
        defectLevels: one.dangerRange,
        levelsName: levels[Number(one.dangerRange) - 1],
        towerName: world.tower(one.recordTower)?.towerName,
        defectContent: one.recordRemarks,
        dayTime: one.recordStartTimeStr.slice(0, 10),
      }))
      .sort((a, b) => b.dayTime.localeCompare(a.dayTime)),
  }),
  'POST /deptPatrolTJ/deptUserXsDescData': patrolsByUser,
  'POST /deptPatrolTJ/deptUserQxDescData': defectsByUser,
}
