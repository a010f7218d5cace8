/*
 * Counts the patrol visits and the problems found by a group of people, and shapes the counts for
 * charts. A handler first picks its people, a whole department or a list holding just one user,
 * then filters visits and problems by those people and a period. The counts come out as short
 * arrays with a fixed order: three ways of patrolling, or three levels of a problem. Names are
 * attached to these arrays by position alone, so a list of names and the counting function it goes
 * with have to change together. Everything is computed anew for each request.
 */
import type { Answers, Handler } from '../answers'
import { dayPlans } from '../dayplanpatrol/plans'
import { dueTowers, fits, percentOf } from '../statistics/due'
import type { Person, World } from '../world'
import { due, flown, kindsOf, thisMonth } from './rates'
import { allDangers, allVisits, chance, dayOf, weekday, within } from './work'

// The statistics of a department and of one of its people: on the home, and on the screens behind it.

type Params = Record<string, string>
/** The first day of this week, month or quarter. */
function since(code: string) {
  const now = new Date()
  const [year, month] = [now.getFullYear(), now.getMonth()]
  // Dates roll back to the start of the quarter by the remainder: August is month 7, 7 % 3 is 1,
  // so month 6, July.
  const starts = [weekday(1), dayOf(new Date(year, month)), dayOf(new Date(year, month - (month % 3)))]
  // Codes run from "1" to "3"; another code finds no entry and gives undefined.
  return starts[Number(code) - 1]
}
/**
 * A given deptId wins; without one, the department is that of the user who asks.
 */
const people = (world: World, { deptId, opuserId }: Params) =>
  world.people.filter(person => person.deptId === (deptId ?? world.person(opuserId)?.deptId))
/**
 * Visits with another opstatus than "2" are left out of every count made through here.
 */
const visitsOf = (world: World, who: Person[], from: string, to?: string) =>
  allVisits(world).filter(
    visit => visit.opstatus === '2' && who.some(one => one.id === visit.userid) && within(visit.intime, from, to),
  )
const foundBy = (world: World, who: Person[], from = '', to?: string) =>
  allDangers(world).filter(
    danger => who.some(one => one.id === danger.recordUserId) && within(danger.recordStartTimeStr, from, to),
  )
/**
 * The index in this list is what wayOf returns, and patrolLists names the same three in the same
 * order.
 */
const ways = ['杆塔本体', '廊道巡视', '无人机']
/**
 * A flown tower is way 2. For the others a draw below 0.3 gives way 1, else 0. The draw is keyed
 * on the tower, not on the visit, so that repeated visits to a tower fall under one way.
 */
const wayOf = ({ towerId }: { towerId: string }) => (flown(towerId) ? 2 : Number(chance(`way ${towerId}`) < 0.3))
/**
 * Gives three numbers even when there are no visits. It needs no more than a towerId, so towers
 * that are due can be counted as well as visits.
 */
const perWay = (visits: { towerId: string }[]) =>
  ways.map((_, way) => visits.filter(visit => wayOf(visit) === way).length)
/**
 * A dangerRange of "1" is the first of these, so readers subtract 1 for the index.
 */
const levels = ['一般', '严重', '危急']
/** How many problems there are of each level: defects (type "2"), hazards ("1"), or both. */
const perLevel = (found: ReturnType<typeof foundBy>, type?: string) =>
  ['1', '2', '3'].map(
    level => found.filter(one => fits(type, one.dangerRecordType) && one.dangerRange === level).length,
  )
const patrolLists = ['bentiData', 'langdaoData', 'wrjData']
const defectLists = ['yibanData', 'yanzhongData', 'weijiData']
const hazardLists = ['yijiData', 'erjiData', 'sanjiData']
/**
 * Turns rows into named columns: members a and b with rows [1, 2] and [3, 4] give a: [1, 3] and b:
 * [2, 4].
 */
const lists = (members: string[], rows: number[][]) =>
  Object.fromEntries(members.map((member, at) => [member, rows.map(row => row[at])]))
const slices = (names: string[], counts: number[]) => names.map((name, at) => ({ name, value: counts[at] }))
/**
 * Returns four values in a row: count and slices for major "1", then the same for "2". flatMap
 * removes one level only, so each set of slices stays an array for the callers to unpack.
 */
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
    // Each person is counted alone, as a group of one, so row n belongs to name n in userNameData.
    const rows = who.map(one => count(world, [one], since(params.type)))
    // If all counts are zero, or there are no people, the answer is status "0" without data.
    if (!rows.flat().some(Boolean)) return { status: '0' }
    return { status: '1', t: { userNameData: who.map(one => one.empName), ...lists(members, rows) } }
  }
const patrolsByUser = byUser(patrolLists, (...asked) => perWay(visitsOf(...asked)))
const defectsByUser = byUser(defectLists, (...asked) => perLevel(foundBy(...asked), '2'))
/**
 * A list of one, or empty for an unknown user, so that it can take the place of people.
 */
const me = (world: World, { opuserId }: Params) => world.people.filter(person => person.id === opuserId)

/** The home's bars: the days of a month, or the months of a quarter or a year. */
const overTime =
  (whose: typeof people): Handler =>
  (params, world) => {
    // Months count from 0, so August gives floor(7 / 3) + 1 = 3 when no quarter is asked for.
    const { year, month, type, currQuarter = Math.floor(new Date().getMonth() / 3) + 1 } = params
    const two = (value: number | string) => String(value).padStart(2, '0')
    const numbers = (length: number, first = 1) => Array.from({ length }, (_, at) => two(first + at))
    const byDay = type === '1' && !!month
    // Quarter 3 starts at 3 * 3 - 2 = 7 and gives "07", "08", "09". Any type but "2" falls back to
    // the twelve months.
    const months = type === '2' ? numbers(3, +currQuarter * 3 - 2) : numbers(12)
    // The month asked for counts from 1, so here it points to the next month, whose day 0 is the
    // last day of the one wanted: 2 gives 28 or 29.
    const monthData = byDay ? numbers(new Date(+year, +month, 0).getDate()) : months
    const who = whose(world, params)
    const rows = monthData.map(name => {
      const time = byDay ? `${year}-${two(month)}-${name}` : `${year}-${name}`
      const found = foundBy(world, who, time, time)
      // Nine numbers per day or month, in the order in which the three lists of names are joined
      // below.
      return [...perWay(visitsOf(world, who, time, time)), ...perLevel(found, '2'), ...perLevel(found, '1')]
    })
    return { t: { monthData, ...lists([...patrolLists, ...defectLists, ...hazardLists], rows) } }
  }

export const answers: Answers = {
  'POST /deptPatrolTJ/deptMonthTJIndex': overTime(people),
  'POST /deptPatrolTJ/deptYearTJIndex': overTime(people),
  'POST /deptPatrolTJ/deptUserTJIndex': overTime(me),
  'POST /deptPatrolTJ/deptUserYearTJIndex': overTime(me),
  'POST /deptPatrolTJ/deptUserTotayTJIndex'(params, world) {
    const who = me(world, params)
    const visited = visitsOf(world, who, dayOf()).map(visit => visit.towerId)
    const planned = dayPlans(world).flatMap(plan => (plan.ownerId === params.opuserId ? plan.towers : []))
    // A planned tower is done if its plan says so or if the user visited it today, whichever is
    // known.
    const done = planned.filter(one => one.done || visited.includes(one.towerId)).length
    const found = foundBy(world, who, dayOf())
    // Whatever is not of type "2" goes into yhNums, so the two parts add up to yhqxAllNums.
    const qxNums = found.filter(one => one.dangerRecordType === '2').length
    const percent = percentOf(done, planned.length)
    return {
      t: {
        totalData: slices(['未完成', '已完成'], [planned.length - done, done]),
        deptPatrolTJApp: {
          hbAdd: `${Math.round(percent)}%`,
          allNums: percent / 4,
          qxNums,
          yhNums: found.length - qxNums,
          yhqxAllNums: found.length,
        },
      },
    }
  },

  'POST /deptPatrolTJ/deptTypeTowers'({ year, type, nowJiDu, deptId }, world) {
    // The first and last month of the quarter: 3 gives 9 - 2 = 7 and 9 + 0 = 9, so "07" to "09".
    const [from, to] = [-2, 0].map(step => `${year}-${String(Number(nowJiDu) * 3 + step).padStart(2, '0')}`)
    const planned = dueTowers(world, kindsOf(), from, to).filter(tower => tower.officeId === deptId)
    const all = world.lines.filter(line => line.officeId === deptId).flatMap(line => line.towers)
    // Type "1" measures planned towers against all towers, other types reached towers against
    // planned ones. With 200 towers, 50 planned and 20 reached, planXDL is 25 or 40.
    const counted = type === '1' ? planned : planned.filter(one => one.reached)
    const [bentiTowers, langdaoTowers, wrjTowers] = perWay(counted.map(one => ({ towerId: one.tower.id })))
    return {
      t: {
        planXDL: percentOf(counted.length, (type === '1' ? all : planned).length),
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
    // Each tower once, however many problems it has. Towers left with neither type are filtered
    // out below.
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
  'POST /deptPatrolTJ/deptUserYhTowers': byUser(hazardLists, (...asked) => perLevel(foundBy(...asked), '1')),

  'POST /deptPatrolTJ/deptUserXsData'(params, world) {
    const [who, from] = [me(world, params), params.type === '1' ? dayOf() : thisMonth()]
    const [bentiNums, langdaoNums, wrjNums] = perWay(visitsOf(world, who, from))
    const found = perLevel(foundBy(world, who, from))
    // No start value is needed, as perLevel returns three numbers even when nothing was found.
    const yhqxAllNums = found.reduce((sum, count) => sum + count)
    return { t: { deptPatrolTJApp: { bentiNums, langdaoNums, wrjNums, yhqxAllNums }, qxData: slices(levels, found) } }
  },
  'POST /deptPatrolTJ/deptUserXsTowerData'(params, world) {
    const [zcXsNums, zcXsData, tsXsNums, tsXsData] = shares(world, me(world, params), params.type)
    return { t: { zcXsNums, zcXsData, tsXsNums, tsXsData } }
  },
  'POST /deptPatrolTJ/deptUserMyTowers': (params, world) => ({
    t: due(world, { deptId: me(world, params)[0].deptId, major: '1' }).map(({ tower, reached }) => {
      // The last one in list order, by whoever made it and with any opstatus, unlike visitsOf. A
      // tower without a visit leaves xsTime and opuserName undefined.
      const last = allVisits(world).findLast(visit => visit.towerId === tower.id)
      // The time is longer than the month it is compared with, and text sorts after its own
      // beginning, so the first day of this month counts too.
      const open = allDangers(world).some(
        danger =>
          danger.recordTower === tower.id &&
          danger.dangerRecordType === '2' &&
          danger.recordStartTimeStr >= thisMonth(),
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
