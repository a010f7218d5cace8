/*
 * Answers the downloads that a phone makes before it goes out without signal: towers of a team,
 * today's tasks, plans with their towers, spans for spacer rods and the settings for a drone. Most
 * answers are assembled from the world's lines and towers on request, with towerDetails and
 * labelOf filling in what a tower does not carry itself. plannedTower gives the different kinds of
 * plan a common set of tower fields. Loading the module also marks the shared structures in the
 * world.
 */
import { type Answers, type Handler, no, page, yes } from '../answers'
import { dayPlan, isFlown } from '../dayplanpatrol/plans'
import { isDone, parametersOf, planOf, plansOf } from '../detectionmanagement/supervision'
import { towerDetails } from '../ledger/ledger'
import { now } from '../patrol/patrol'
import { dayTaskId, dueTowers, workOf } from '../tasks/work'
import { extendWorld, labelOf, type Person, teams, type Tower, type World } from '../world'

/**
 * Follows the line's office, not the tower's, and gives an empty list for a team without lines.
 */
export const towersOf = (world: World, teamId: string) =>
  world.lines.filter(line => line.officeId === teamId).flatMap(line => line.towers)

/** Where the two lines of the first team meet, they share their structures. */
const shared = [
  ['l-qd-005', 'l-tq-247'],
  ['l-qd-006', 'l-tq-248'],
]
extendWorld(world => {
  for (const pair of shared) {
    // 1 - at picks the other one of the pair, so the link works both ways: "l-qd-005" gets
    // "l-tq-247", and "l-tq-247" gets "l-qd-005".
    pair.forEach((id, at) => Object.assign(world.tower(id)!, { ttshFlag: '1', ttshIds: pair[1 - at] }))
  }
})

/**
 * Works on a copy, as the tower in the world has to keep the coordinates that are blanked here.
 */
function groupTower(world: World, tower: Tower) {
  const { voltageGrade, towerProp, lineId } = tower
  const { pylonHeight, towerLandform } = towerDetails(tower.orders)
  return {
    ...tower,
    // here the position goes by its other names
    longitudeGps: undefined,
    latitudeGps: undefined,
    pylonHeight,
    towerLandform,
    voltageGradeStr: labelOf(world, 'VOLTAGE_GRADE', voltageGrade),
    towerPropStr: labelOf(world, 'TOWER_PROP', towerProp),
    towerLandformStr: labelOf(world, 'TOWER_LANDFORM', towerLandform),
    // the second team's line is new, and under acceptance
    lineStatus: lineId === 'l-ds' ? '3' : '1',
    jdDz: '15',
    jjxs: '1.4',
  }
}

/** Work of every day that nobody dispatches, on the team's shortest line: a daily patrol, and a channel by night. */
const standing: [order: number, workType: string, workContent: string][] = [
  [2, '-1', ''],
  [32, '3', '3'],
]
/** The towers of a person's tasks of today. */
export function taskTowers(world: World, me: Person) {
  // a line that has just been entered has not all of these towers
  const line = world.lines.findLast(one => one.officeId === me.office.id && one.towers.length >= 32)
  // The order counts from 1, so 2 and 32 read towers[1] and towers[31]; this is why the line above
  // needs at least 32 towers. Without such a line a person has just the dispatched tasks.
  const daily = standing.flatMap(([order, workType, workContent]) =>
    line ? [{ at: line.towers[order - 1], workId: `w-${workType}`, workType, workContent }] : [],
  )
  const dispatched = dueTowers(world, me.id).map(({ tower, task }) => ({
    at: tower,
    workId: task.id,
    ...workOf(world, task),
  }))
  // The coordinates jdgps and wdgps are taken out of the row. The row's id replaces the tower's,
  // which is why towerId repeats the latter, and the night channel gets type "2".
  return [...dispatched, ...daily].map(({ at: { jdgps: _longitude, wdgps: _latitude, ...tower }, ...work }) => ({
    ...tower,
    ...work,
    // each day has rows of its own
    id: dayTaskId(me, work.workId, tower),
    userId: me.id,
    towerId: tower.id,
    type: work.workId === 'w-3' ? '2' : '1',
    status: '0',
    optime: `${now().slice(0, 10)} 08:00:00`,
  }))
}

/** What the towers of every plan tell of themselves. */
function plannedTower(world: World, tower: Tower, index: number) {
  // The index counts from 0 and orderNum from 1. The two ttsh fields are undefined for a tower
  // that is not shared, and so vanish from the JSON.
  const { towerName, towerNo, lineName, voltageGrade, towerProp, ttshFlag, ttshIds } = tower
  const towerPropStr = labelOf(world, 'TOWER_PROP', towerProp)
  return {
    towerId: tower.id,
    towerName,
    towerNo,
    lineName,
    voltageGrade,
    towerProp,
    towerPropStr,
    ttshFlag,
    ttshIds,
    orderNum: index + 1,
  }
}
export function routeAround(tower: Tower, dayTowerId: string) {
  const { towerNo, lineId, lineName } = tower
  // Three points that move east by 0.0001 degrees and descend by 15 each: longitude 117.123456
  // gives 117.123456, 117.123556 and 117.123656, at altitudes 140, 125 and 110. The first one is
  // marked as the start.
  const pointList = ['塔全貌', '绝缘子串', '基础'].map((partRuleName, index) => ({
    pointOrder: index + 1,
    pointType: '1',
    isStart: index ? '0' : '1',
    longitude: (Number(tower.jdgps) + index / 1e4).toFixed(6),
    latitude: tower.wdgps,
    altitude: 140 - index * 15,
    yawAngle: 90,
    pitchAngle: -30,
    captureCount: 1,
    partRuleName,
  }))
  return {
    dayTowerId,
    towerId: tower.id,
    towerNo,
    lineId,
    lineName,
    flightType: '1',
    dataOrigin: '1',
    uploadDateStr: '2024-05-11',
    pointList,
  }
}
/**
 * Makes the handler for both editions; withRoutes decides whether the towers of a flown plan carry
 * a route.
 */
const planTowers =
  (withRoutes: boolean): Handler =>
  ({ dayTaskId, flightType }, world) => {
    const plan = dayPlan(world, dayTaskId)
    // The requested kind has to fit the plan, "2" for a flown one and "1" otherwise. A mismatch is
    // answered like an unknown plan.
    if (!plan || flightType !== (isFlown(plan) ? '2' : '1')) return no('计划不存在', '0')
    const towers = plan.towers.map(({ id, towerId }, index) => {
      const tower = world.tower(towerId)!
      const { lineId, longitudeGps, latitudeGps } = tower
      const towerPathList = withRoutes && isFlown(plan) ? [routeAround(tower, id)] : undefined
      // The id is that of the tower's row in the day plan, and plannedTower adds the tower's own
      // as towerId. The route is tied to the row's id too.
      return { id, ...plannedTower(world, tower, index), lineId, longitudeGps, latitudeGps, towerPathList }
    })
    return yes(towers, '1')
  }

/** Three spacer rods divide each of a line's first spans into four sub-spans; the 220kV line has none. */
export const spanLines = (world: World) =>
  world.lines.map(({ id: lineId, name: lineName, voltageGrade, towers }) => ({
    lineId,
    lineName,
    timeSpanList: towers.slice(0, voltageGrade === '220' ? 0 : 8).map((start, index) => {
      // A span ends at the next tower of the line, so eight spans take nine towers.
      const [id, end] = [`span-${start.id}`, towers[index + 1]]
      // The shares 0.2, 0.3, 0.3 and 0.2 add up to the whole span: 400 metres become 80.0, 120.0,
      // 120.0 and 80.0.
      const { spanLength, pylonModel } = towerDetails(start.orders)
      return {
        id,
        lineId,
        lineName,
        sDistance: spanLength,
        rodsNumbers: 3,
        startTower: start.id,
        startTowerNo: start.towerNo,
        startTowerModel: pylonModel,
        endTower: end.id,
        endTowerNo: end.towerNo,
        endTowerModel: towerDetails(end.orders).pylonModel,
        timeSpanRecordList: [0.2, 0.3, 0.3, 0.2].map((share, at) => ({
          id: `${id}-${at + 1}`,
          timeSpanId: id,
          sName: String(at + 1),
          sDistance: (Number(spanLength) * share).toFixed(1),
        })),
      }
    }),
  }))

export const getMachine: Handler = ({ userId }, world) => {
  const me = world.person(userId)
  if (!me) return no('用户不存在')
  // Numbers start at 1 in each group, so a value has a meaning only within its group: "1" is the
  // whole tower in most of them, but the other circuit's insulators in part_tt.
  const parts = (...names: string[]) => names.map((label, index) => ({ value: String(index + 1), label }))
  // Tension towers have the same three parts under the same numbers, and the jumper as a fourth.
  const [straight, tension] = [parts('塔全貌', '绝缘子串', '基础'), parts('塔全貌', '绝缘子串', '基础', '跳线')]
  return yes({
    config: { height: 60, speed: 5 },
    userInfo: { id: me.id, name: me.empName, login_name: me.loginName, dept_id: me.deptId, company_id: me.companyId },
    partAll: {
      zxPart: parts('塔全貌', '通道'),
      zlPart: straight,
      zlPart_nz: tension,
      jlPart: straight,
      jlPart_nz: tension,
      ...Object.fromEntries(['zldhzxPart', 'jldhzxPart', 'jlshzxPart'].map(group => [group, straight])),
      ...Object.fromEntries(['zldhnzPart', 'jldhnzPart', 'jlshnzxPart'].map(group => [group, tension])),
      part_tt: parts('另一回绝缘子串'),
    },
  })
}

export const answers: Answers = {
  'GET /offline/getOffice': ({ current }, world) =>
    world.person(current)
      ? [teams.first, teams.second, teams.drone].map(({ id, name }) => ({
          id,
          name,
          countTower: towersOf(world, id).length,
        }))
      : [],
  'GET /offline/getTowerByOffice': ({ unitid }, world) =>
    towersOf(world, unitid).map(tower => groupTower(world, tower)),
  'GET /offline/findTtshList': ({ ownerId }, world) => {
    // The line ids are written out here, so they have to change together with the pairs in shared.
    const yList = shared.map(([lineTowerId, line1TowerId]) => ({
      lineId: 'l-qd',
      line1Id: 'l-tq',
      lineTowerId,
      line1TowerId,
    }))
    return world.person(ownerId) ? yes({ yList }, '1') : no('用户不存在', '0')
  },
  'GET /offline/findTaskDataList': ({ userId }, world) => {
    const me = world.person(userId)
    return me ? yes({ list: taskTowers(world, me) }, '1') : no('用户不存在', '0')
  },
  'GET /machine/getMachine': getMachine,
  'GET /offLineTaskDay/offLineTowers': planTowers(false),
  'GET /olvuTimeSpan/getOffLineTimeSpanList': ({ current }, world) => ({
    t: world.person(current) ? spanLines(world) : [],
  }),
  'GET /offLineJsjdDay/jsjdDayPlanList': ({ pageNo, userId }, world) => {
    // Finished plans are dropped before paging, so a page is filled with up to ten open ones.
    const open = plansOf(world, userId).filter(plan => !isDone(plan))
    return yes(page(open, pageNo, 10).t.list, '1')
  },
  'GET /offLineJsjdDay/offLineTowers': ({ id }, world) => {
    const plan = planOf(world, id)
    if (!plan) return no('计划不存在', '0')
    // The row id joins plan and tower number, which keeps a tower that occurs in two plans apart.
    const towersList = plan.towers.map((tower, index) => ({
      id: `${id}-${tower.towerNo}`,
      ...plannedTower(world, tower, index),
      jdGps: tower.jdgps,
      wdGps: tower.wdgps,
      deptId: plan.deptId,
      deptName: plan.companyName,
    }))
    return yes({ towersList, parametersList: parametersOf(id) }, '1')
  },
}
export const cloudAnswers: Answers = {
  'GET /autoflight/app/towerParts/getMachine': getMachine,
  'GET /plantask/app/offLine/offLineTowers': planTowers(true),
}
