/*
 * Answers the boards and home counters that compare units, which are either the departments or the
 * companies. Builders such as dangerAnswers, onlineAnswers, compared and counters take the unit
 * list as a function and run it per request, so both levels share the same counting. Rows of
 * visits, defects or due towers first get their tower attached, then pass through the ownership
 * test of each unit and the voltage condition, and are counted last. Staff figures have no rows
 * behind them: they are drawn from chance by unit, user type and time.
 */
import { type Answers, type Handler } from '../answers'
import { addMenus } from '../menus'
import { allDangers, allVisits, chance, dayOf, within } from '../tasks/work'
import { teams, type Tower, type World } from '../world'
import { dueTowers, fits, percentOf } from './due'

addMenus(
  '全市统计',
  800,
  ['缺陷统计', 'defectStatisticalDS'],
  ['隐患统计', 'troubleStatisticalDS'],
  ['在线率', 'onLineRateStatisticsDS'],
  ['线路到位', 'lineTourStatDS'],
  ['杆塔到位', 'towerTourStatDS'],
  ['检测合格', 'jianceTourStatDS'],
)
addMenus(
  '全省统计',
  850,
  ['巡视统计', 'inspectionStatistics'],
  ['周期巡视', 'periodicInspectionStatistics'],
  ['缺陷隐患', 'dangerStatistical'],
  ['缺陷统计', 'defectStatistical'],
  ['隐患统计', 'troubleStatistical'],
  ['在线率', 'onLineRateStatistics'],
  ['线路到位', 'lineTourStat'],
  ['杆塔到位', 'towerTourStat'],
  ['检测合格', 'jianceTourStat'],
)

type Params = Record<string, string>
/**
 * Ownership is a test on a tower rather than a list, so whatever row carries a tower can be
 * assigned to a unit.
 */
interface Unit {
  id: string
  name: string
  owns(tower: Tower): boolean
}
const departments = (world: World): Unit[] =>
  [teams.first, teams.second].map(({ id, name }) => ({
    id,
    name,
    // A tower has no office of its own here; it belongs to the department whose id its line
    // carries.
    owns: tower => world.lines.some(line => line.id === tower.lineId && line.officeId === id),
  }))
/** The world has one company; each of the others mirrors a share of its towers. */
const companies = (): Unit[] => [
  { id: 'c-jn', name: '泉城供电公司', owns: () => true },
  ...['海滨', '岱岳', '鸢都', '运河', '黄河口'].map((city, at) => ({
    id: `c-${at}`,
    name: `${city}供电公司`,
    // The limit falls with the position, from 0.85 for the first city to 0.37 for the fifth, so
    // later companies tend to own fewer towers. The draw is keyed by city and tower, which lets
    // one tower belong to several companies.
    owns: (tower: Tower) => chance(city + tower.id) < 0.85 - at * 0.12,
  })),
]
type Units = (world: World) => Unit[]
/**
 * With neither id given every unit stays, and an id that matches none leaves an empty list. An
 * empty deptId also keeps every unit, because ?? passes on to companyId just for a missing value.
 */
const named = (units: Unit[], { deptId, companyId }: Params) => units.filter(unit => fits(deptId ?? companyId, unit.id))
/** The rows at the towers of these units; a tower that several units own counts for each. */
const of = <T>(units: Unit[], rows: (T & { tower: Tower })[], { voltageGrade }: Params) =>
  units.flatMap(unit => rows.filter(({ tower }) => unit.owns(tower) && fits(voltageGrade, tower.voltageGrade)))
/**
 * Lists the months from one day or month to another, both ends included: 31 January to 10 March
 * gives January, February and March. A start in a later month than the end gives an empty list.
 */
function months(from: string, to: string) {
  const list: string[] = []
  // Counting from the 15th keeps setMonth from skipping a month, as a step from 31 January would
  // land in March. The bare month compares as not greater than a day within it, so the last month
  // is still listed.
  for (const at = new Date(`${from.slice(0, 7)}-15`); dayOf(at).slice(0, 7) <= to; at.setMonth(at.getMonth() + 1)) {
    list.push(dayOf(at).slice(0, 7))
  }
  return list
}
/**
 * Gives one row per visit, not per tower, and leaves out visits whose opstatus is not '2'. A visit
 * whose tower is not found becomes an empty array and drops out, so the rows that remain can be
 * tested for ownership.
 */
const visited = (world: World, from: string, to: string) =>
  allVisits(world)
    .filter(visit => visit.opstatus === '2' && within(visit.intime, from, to))
    .flatMap(visit => [world.tower(visit.towerId) ?? []].flat().map(tower => ({ ...visit, tower })))

// ---- defects and hazards

/** Here 1 asks for defects, which the records themselves call "2". */
const problems = (world: World, { dangerRecordType }: Params) =>
  allDangers(world)
    .filter(danger => danger.dangerRecordType === { 1: '2', 2: '1' }[dangerRecordType])
    .flatMap(danger => [world.tower(danger.recordTower) ?? []].flat().map(tower => ({ ...danger, tower })))
type Problems = ReturnType<typeof problems>
/**
 * The counts stand in the order of grades 1, 2 and 3, which graded relies on when it names them. A
 * row with another grade enters none of them.
 */
const perGrade = (rows: Problems) => ['1', '2', '3'].map(grade => rows.filter(row => row.dangerRange === grade).length)
function graded(rows: Problems) {
  const [general, serious, critical] = perGrade(rows)
  return { general, serious, critical }
}
/**
 * With one time given, it serves as both ends: dayOf() asks for a single day, an entry of
 * monthList for a whole month.
 */
const foundIn = (rows: Problems, from: string, to = from) =>
  rows.filter(row => within(row.recordStartTimeStr, from, to))

/**
 * The three paths are taken by position, so their order in the calls below matters: per unit,
 * today, per month.
 */
const dangerAnswers = (units: Units, [byUnit, today, byMonth]: string[]): Answers => ({
  [`GET ${byUnit}`](params, world) {
    // This board shows all units side by side and does not narrow them by the asked id. Its total
    // adds up the units, so a record at a tower of three companies counts three times.
    const rows = foundIn(problems(world, params), params.firstDateStr, params.endDateStr)
    return {
      provinceCount: of(units(world), rows, params).length,
      companyName: units(world).map(unit => unit.name),
      maplList: units(world).map(unit => ({ id: unit.id, ...graded(of([unit], rows, params)) })),
    }
  },
  [`GET ${today}`](params, world) {
    const rows = foundIn(of(named(units(world), params), problems(world, params), params), dayOf())
    // The first list is a part of the second: both hold today's records by grade, the first just
    // those whose key is 'ybh'.
    return { list: perGrade(rows.filter(row => row.taskDefinitionKey === 'ybh')), list1: perGrade(rows) }
  },
  [`GET ${byMonth}`](params, world) {
    const { firstDateStr, endDateStr } = params
    const rows = foundIn(of(named(units(world), params), problems(world, params), params), firstDateStr, endDateStr)
    const monthList = months(firstDateStr, endDateStr)
    // The rows were already cut to the asked days, so a range that starts on 20 January shows for
    // January just what was found from the 20th on.
    return { monthList, maplList: monthList.map(month => graded(foundIn(rows, month))) }
  },
})

// ---- who was online

const userTypes = ['设备主人', '班组长', '护线员']
/**
 * Adds up invented groups, one for each unit id and user type. The time enters the draw for those
 * present but not the one for the size, so the headcount does not hang on the date asked.
 */
function online(units: Unit[], time: string, types = userTypes) {
  // the company's people are those of its departments
  const ids = units.flatMap(({ id }) => (id === 'c-jn' ? [teams.first.id, teams.second.id] : id))
  const groups = ids.flatMap(id => types.map(type => id + type))
  // A draw of 0.5 gives 3 + 10 = 13 people.
  const sizes = groups.map(group => 3 + Math.floor(chance(group) * 20))
  const sum = (counts: number[]) => counts.reduce((all, count) => all + count, 0)
  // The share present starts at 0.6 and grows with the draw: for 13 people a draw of 0.5 gives 0.8
  // × 13 = 10.4, rounded to 10, and a rate of 76.92.
  const present = sum(sizes.map((size, at) => Math.round(size * (0.6 + 0.4 * chance(groups[at] + time)))))
  return { all: sum(sizes), present, rate: percentOf(present, sum(sizes)) }
}
const onlineAnswers = (units: Units, family: string): Answers => ({
  [`GET /${family}/personStatisticsByCompany`]: ({ startDate }, world) => ({
    provinceEmpCount: online(units(world), startDate).all,
    nameList: units(world).map(unit => unit.name),
    idList: units(world).map(unit => unit.id),
    countList: units(world).map(unit => online([unit], startDate).all),
    rateList: units(world).map(unit => online([unit], startDate).rate),
  }),
  [`GET /${family}/personStatisticsByUserType`](params, world) {
    // One call per type with a list of that type alone, so the counts line up with the names in
    // userTypes.
    const rows = userTypes.map(type => online(named(units(world), params), params.startDate, [type]))
    return { nameList: userTypes, countList: rows.map(row => row.all), onlineCountList: rows.map(row => row.present) }
  },
})

// ---- arrival and detections

type Count = (unit: Unit, params: Params, world: World) => [all: number, done: number]
/**
 * The key decides what is counted once. Three visits to two towers of the same line make 2 by 'id'
 * but 1 by 'lineId', so a line counts as reached after a visit to a single one of its towers.
 */
const reachedBy =
  (key: 'id' | 'lineId'): Count =>
  (unit, params, world) => {
    // Both counts pass through the same unit and voltage conditions; otherwise the rate would
    // compare different sets of towers.
    const distinct = (rows: { tower: Tower }[]) => new Set(of([unit], rows, params).map(row => row.tower[key])).size
    return [
      distinct(world.towers.map(tower => ({ tower }))),
      distinct(visited(world, params.startDateStr, params.endDateStr)),
    ]
  }
/** The boards do not count the recorded detections: every third visit stands for one. */
const detections: Count = (unit, params, world) => {
  // The word before the opid separates this draw from the one for passing below; with the same
  // key, one result would decide the other.
  const made = of([unit], visited(world, params.startDateStr, params.endDateStr), params).filter(
    ({ opid }) => chance(`made ${opid}`) < 1 / 3,
  )
  // Passed detections are picked from those made, so the second number cannot exceed the first.
  return [made.length, made.filter(({ opid }) => chance(`passed ${opid}`) < 0.9).length]
}
/**
 * Builds a board whose field names are given by position: total, unit names, then the all and done
 * counts of each unit.
 */
const compared =
  (units: Units, count: Count, [sum, names, all, done]: string[]): Handler =>
  (params, world) => {
    const rows = units(world).map(unit => count(unit, params, world))
    // Of the totals just 'allQualified' adds up the done counts; under another name it is the sum
    // of all. Renaming that field in passed would therefore change the figure as well.
    return {
      [sum]: rows.reduce((total, row) => total + row[sum === 'allQualified' ? 1 : 0], 0),
      [names]: units(world).map(unit => unit.name),
      countList: rows.map(row => ({ [all]: row[0], [done]: row[1] })),
      rateList: rows.map(row => percentOf(row[1], row[0])),
    }
  }
const passed = ['allQualified', 'companyNameList', 'companyCount', 'companyQuaCount']
const lines = ['provinceLineCount', 'nameList', 'lineCount', 'lineArvCount']
const towers = ['provinceTowerCount', 'nameList', 'towerCount', 'towerArvCount']

/**
 * Without a list of its own it takes the companies that the parameters name. A caller that passes
 * units, as the count per company does, bypasses that choice.
 */
const patrols = (params: Params, world: World, units = named(companies(), params)) =>
  of(units, visited(world, params.startDate, params.endDate), params)

/** The counters of a manager's home: this month's, of the same units as the boards behind them. */
function counters(units: Units, family: string): Answers {
  // The rate comes from the summed counts, not from the mean of the unit rates: 1 of 10 and 90 of
  // 90 give 91%, not 55%. The request's parameters are ignored, and a total of zero gives "0%".
  const counted =
    (count: Count, [all, done, rate]: string[]): Handler =>
    (_params, world) => {
      // The first eight characters of the day are year, month and hyphen, so adding 01 makes the
      // first of this month. No voltage is set, which lets every grade pass.
      const month = { startDateStr: `${dayOf().slice(0, 8)}01`, endDateStr: dayOf() }
      const rows = units(world).map(unit => count(unit, month, world))
      const [total, part] = [0, 1].map(at => rows.reduce((sum, row) => sum + row[at], 0))
      return { [all]: total, [done]: part, [rate]: `${percentOf(part, total)}%` }
    }
  // Fits the shape of a Count but leaves the month unused: the counter shows who is online today.
  function staff(unit: Unit): [number, number] {
    const { all, present } = online([unit], dayOf())
    return [all, present]
  }
  return {
    [`POST /${family}/personStatistics`]: counted(staff, ['pCount', 'pOnlineCount', 'pRate']),
    [`POST /${family}/towerStatistics`]: counted(reachedBy('id'), ['towerCount', 'towerArvCount', 'towerRate']),
    [`POST /${family}/lineStatistics`]: counted(reachedBy('lineId'), ['lineCount', 'lineArvCount', 'lineRate']),
    [`POST /${family}/jianceStatistics`]: counted(detections, ['jianceCount', 'jianceQualCount', 'jianRate']),
    // The type is swapped because problems reads 1 the other way round. A type other than '1'
    // counts defects.
    [`POST /${family}/dangerStatistics`]({ type }, world) {
      // here 1 asks for hazards
      const rows = of(units(world), problems(world, { dangerRecordType: type === '1' ? '2' : '1' }), {})
      // The finished ones are sought among today's finds, so an older record does not enter that
      // count, whatever its key.
      const today = foundIn(rows, dayOf())
      const dangerTodayFinishCount = today.filter(row => row.taskDefinitionKey === 'ybh').length
      return { dangerCount: rows.length, dangerTodayCount: today.length, dangerTodayFinishCount }
    },
  }
}

export const answers: Answers = {
  ...counters(departments, 'dishi'),
  ...counters(companies, 'province'),
  ...dangerAnswers(departments, ['/dishi/dangerRangeDataDS', '/dishi/todayDangerDataDS', '/dishi/monthDangerData']),
  ...dangerAnswers(companies, ['/tongji/dangerRangeData', '/tongji/todayDangerData', '/tongji/monthDangerData']),
  ...onlineAnswers(departments, 'dishi'),
  ...onlineAnswers(companies, 'province'),
  'GET /province/personStatisticsByMonth'(params, world) {
    // The asked id may be a department's, so both lists are searched. Without an id the companies
    // alone are taken, since 'c-jn' already stands for the people of both departments and adding
    // them would count those twice.
    const units = params.companyId ? named([...companies(), ...departments(world)], params) : companies()
    const monthList = months(params.startDate, params.endDate)
    // The month itself is the time of the draw, so each rate is one draw per group and not a mean
    // over days.
    return { monthList, rateList: monthList.map(month => online(units, month).rate) }
  },

  'GET /dishi/statisticsDeptKpi': compared(departments, detections, passed),
  'GET /dishi/getDeptLineTourData': compared(departments, reachedBy('lineId'), lines),
  'GET /dishi/getDeptTowerTourData': compared(departments, reachedBy('id'), towers),
  'GET /province/statisticsCompanyKpi': compared(companies, detections, passed),
  'GET /province/getCompanyLineTourData': compared(companies, reachedBy('lineId'), lines),
  'GET /province/getCompanyTowerTourData': compared(companies, reachedBy('id'), towers),

  'GET /province/getTourCompanyStatistics': (params, world) => ({
    provinceCount: patrols(params, world).length,
    companyNameList: companies().map(unit => unit.name),
    companyCountList: companies().map(unit => ({
      companyId: unit.id,
      count: String(patrols(params, world, [unit]).length),
    })),
  }),
  'GET /province/getTourVoltageStatistics': (params, world) => ({
    voltageList: world.dictionaries.VOLTAGE_GRADE.map(({ label, value }) => ({
      name: label,
      value: patrols({ ...params, voltageGrade: value }, world).length,
    })),
  }),
  'GET /province/getTourStatisticsPerType': (params, world) => ({
    tourTypeList: ['专业巡视', '专项巡视'],
    tourCountList: ['1', '2'].map(major => patrols(params, world).filter(visit => visit.major === major).length),
  }),
  'GET /province/tourStatisticsByMonth'(params, world) {
    // The visits are gathered once and then split by the start of their time, which begins with
    // the year and month.
    const [rows, monthList] = [patrols(params, world), months(params.startDate, params.endDate)]
    return { monthList, countList: monthList.map(month => rows.filter(row => row.intime.startsWith(month)).length) }
  },
  'GET /tongji/inspAnsUnitZYDXZListProvince'(params, world) {
    // every tenth span crosses something
    const due = dueTowers(world, ['periodic'], params.startDateStr, params.endDateStr).filter(({ tower }) =>
      fits(params.sankuaFlag, tower.id.endsWith('5') ? '1' : '0'),
    )
    // The due towers are found once for the whole province and then shared out by ownership. The
    // rate stays a bare number here, without the percent sign that reachedRows adds.
    const datas = companies().map(unit => {
      const ofUnit = of([unit], due, params)
      const yxsgts = ofUnit.filter(one => one.reached).length
      return { unitname: unit.name, zgts: ofUnit.length, yxsgts, gtddl: percentOf(yxsgts, ofUnit.length) }
    })
    return { datas, chartDatas: { unitname: datas.map(row => row.unitname), gtddl: datas.map(row => row.gtddl) } }
  },
}
