/*
 * Serves lists and counts about patrol work: progress of tasks, towers still open, and who visited
 * what. Open towers start at `waiting`, which takes the tasks that began in a month and keeps
 * their towers without a finished visit in the task's days; `warned` narrows them to a team, and
 * `warnings` builds three routes on that for one kind of task. Records start at `records`, which
 * filters visits by time, major and team, and `reached` reduces them to tower ids that `counts`
 * compares with the towers of lines. Everything is derived at request time.
 */
import { type Answers, type Handler, no, page, yes } from '../answers'
import { dueBy, warningCounts } from '../detectionmanagement/warnings'
import { addMenus } from '../menus'
import { patrolTower } from '../patrol/patrol'
import { openAt } from '../risk/openProblems'
import { fits, officeName, percentOf } from '../statistics/due'
import { type Line, type Tower, type World } from '../world'
import { allVisits, chance, dayOf, type Kind, monthPlans, patrolled, tasks, within, workOf } from './work'

addMenus('我的任务', 620, ['任务待办', 'daiBanForXunShi'], ['月度任务', 'monthTask'], ['我的逾期', 'wodeyuqi'])
addMenus('我的任务', 690, ['巡视记录', 'olvuJobOpCompleted'])
addMenus(
  '任务管理',
  620,
  ['日常预警', 'richangyujing'],
  ['预警统计', 'yujingtongji'],
  ['巡视查询', 'queryTowerOp'],
  ['巡视记录', 'olvuJobOpCompleted'],
)
addMenus('统计', 718, ['任务分析', 'taskAnaylze'])

type Params = Record<string, string>
/**
 * The id must belong to a known line, since callers read members of the result at once.
 */
const lineOf = (world: World, id: string) => world.lines.find(line => line.id === id)!
const team = (world: World, officeId: string) => world.people.filter(person => person.office.id === officeId)

// ---- the tasks of a month

const analysis: Handler = ({ monthStr, officeId, manager, type, grade }, world) => ({
  t: tasks(world)
    .filter(task => within(monthStr, task.from.slice(0, 7), task.to.slice(0, 7)) && task.towerIds.length)
    .filter(task => fits(officeId, task.officeId) && fits(type, workOf(world, task).workType))
    .filter(task => {
      // A task dispatched without a plan finds none here, and its manager and grade are compared
      // as empty strings.
      const plan = monthPlans(world).find(one => one.id === task.planId)
      return fits(manager, plan?.managerId ?? '') && fits(grade, plan?.grade ?? '')
    })
    .map(({ id, name, officeId: deptId, lineId, towerIds, from, to }) => ({
      id,
      name,
      deptId,
      deptName: officeName(deptId),
      lineName: lineOf(world, lineId).name,
      voltageLevel: `${lineOf(world, lineId).voltageGrade}kV`,
      towerNum: towerIds.length,
      percent: String(percentOf(patrolled(world, towerIds, from, to).length, towerIds.length)),
    })),
})

// ---- warnings: the towers of a month's tasks that nobody has reached

/** The people of a team share its towers. */
function ownerOf(world: World, tower: Tower) {
  // The hash of the tower's id picks the person: with four people, 0.6 gives index 2. It stays
  // below 1, so the index stays inside the list, and a tower keeps its owner as long as the team
  // is unchanged. The team needs at least one person, because callers read the owner's id.
  const people = team(world, lineOf(world, tower.lineId).officeId)
  return people[Math.floor(chance(tower.id) * people.length)]
}
/**
 * Gives one entry per task and open tower, so a tower that is open in two tasks of the month comes
 * twice. Tasks that were stopped early are left out.
 */
const waiting = (world: World, kind: Kind, month: string) =>
  tasks(world)
    .filter(task => task.kind === kind && !task.stopped && task.from.startsWith(month))
    .flatMap(task => {
      // `patrolled` looks at the task's own days, so a visit before its first day leaves the tower
      // open.
      const done = patrolled(world, task.towerIds, task.from, task.to)
      const open = task.towerIds.filter(id => !done.includes(id))
      return open.map(id => ({ task, tower: world.tower(id)!, owner: ownerOf(world, world.tower(id)!) }))
    })
/**
 * `startDateStr` must be present and is cut to its month: "2024-05-17" and "2024-05" give the same
 * list.
 */
const warned = (world: World, kind: Kind, { startDateStr, unitid }: Params) =>
  waiting(world, kind, startDateStr.slice(0, 7)).filter(({ task }) => fits(unitid, task.officeId))
const visitsAt = (world: World, towerId: string) => allVisits(world).filter(visit => visit.towerId === towerId)

/**
 * Builds the three answers for one kind of task from the last parts of their paths, in this order:
 * counts by line, the open towers, counts by owner. The paths must differ between calls, or the
 * later spread into `answers` would replace the earlier.
 */
const warnings = (kind: Kind, [lines, towers, owners]: string[]): Answers => ({
  [`GET /xunshi/${lines}`]: (params, world) => ({
    t: world.lines
      .filter(line => line.officeId === params.unitid)
      .map(({ id, name }) => ({
        id,
        lineName: name,
        count: warned(world, kind, params).filter(({ tower }) => tower.lineId === id).length,
      })),
  }),
  [`POST /xunshi/${towers}`](params, world) {
    // The owner's id may come under either of two names; `signDistance` counts when `ownerId` is
    // absent, not when it is empty.
    const { lineId, towerName = '', ownerId, signDistance, sankuaid, yinhuanid } = params
    // `sankuaid` and `yinhuanid` act as switches: their values are not compared, being non-empty
    // is enough. `lastTime` looks at the tower's visits of all months with the matching `major`;
    // the times sort correctly as text, so the last one is the latest, and it is undefined for a
    // tower without such a visit.
    const rows = warned(world, kind, params)
      .filter(({ tower, owner }) => fits(lineId, tower.lineId) && fits(ownerId ?? signDistance, owner.id))
      .filter(({ tower }) => tower.towerName.includes(towerName) && (!sankuaid || tower.id.endsWith('5')))
      .filter(({ tower }) => !yinhuanid || openAt(world, tower.id).some(danger => danger.dangerRecordType === '1'))
      .map(({ tower, owner }) => ({
        towerId: tower.id,
        towerName: tower.towerName,
        ownerName: owner.empName,
        inspectcyclemajor: 30,
        lastTime: visitsAt(world, tower.id)
          .filter(({ major }) => major === (kind === 'periodic' ? '1' : '2'))
          .map(({ intime }) => intime)
          .sort()
          .at(-1),
      }))
    return { status: 1, t: rows }
  },
  [`POST /xunshi/${owners}`](params, world) {
    const due = warned(world, kind, params)
    // Owners are told apart by object identity. This works because `ownerOf` hands out the person
    // objects of `world.people` and no copies.
    const rows = [...new Set(due.map(one => one.owner))].map(owner => ({
      ownerId: owner.id,
      ownerName: owner.empName,
      unitid: owner.office.id,
      unitname: owner.office.name,
      count: due.filter(one => one.owner === owner).length,
    }))
    // Here `currentPage` is the number of the page and `pageNum` its size. The list is taken out
    // of the page, as this route answers with the bare rows.
    return yes(page(rows, params.currentPage, params.pageNum).t.list, '1')
  },
})

// ---- who patrolled what

const records = (world: World, { startDateStr, endDateStr, major, deptId }: Params) =>
  allVisits(world).filter(
    visit =>
      within(visit.intime, startDateStr, endDateStr) &&
      fits(major, visit.major) &&
      fits(deptId, world.person(visit.userid)?.office.id ?? ''),
  )
/**
 * A Set, so a tower visited three times counts once in `xsNum`.
 */
const reached = (world: World, params: Params) => new Set(records(world, params).map(visit => visit.towerId))
function counts(lines: Line[], done: Set<string>) {
  const towers = lines.flatMap(line => line.towers)
  return { towerNum: towers.length, xsNum: towers.filter(tower => done.has(tower.id)).length }
}
/**
 * Expects `lineName` still URI-encoded. A caller that has plain text must encode it first, since
 * `decodeURI` throws on a stray percent sign.
 */
const linesFor = (world: World, { lineName = '', voltageGrade, deptId }: Params) =>
  world.lines.filter(
    line =>
      line.name.includes(decodeURI(lineName)) && fits(voltageGrade, line.voltageGrade) && fits(deptId, line.officeId),
  )
/**
 * Takes the request's parameters first, so that it can serve as a handler itself as well as be
 * called by another one.
 */
const lineRows = (params: Params, world: World) =>
  linesFor(world, params).map(line => ({
    id: line.id,
    lineName: line.name,
    voltageGrade: line.voltageGrade,
    ...counts([line], reached(world, params)),
  }))

export const answers: Answers = {
  'GET /task/findTaskAnaylzeList': analysis,
  'GET /tongji/findTaskAnaylzeList': analysis,
  'POST /tongji/getData': (_params, { dictionaries }) => ({
    workTypeList: dictionaries.work_type,
    gradeList: dictionaries.IMPORTANT_GRADE,
  }),

  'POST /task/getWoDeYuQi'({ opuserid, yuefen, xunshiDalei, latitudeBaidu, longitudeBaidu }, world, { user }) {
    if (!yuefen || !latitudeBaidu) return no('参数不完整')
    // Keeps the person's tasks that have begun and last longer than a day, so a task for today
    // alone does not appear. Days are compared as "yyyy-MM-dd" text. The nearest tower comes
    // first.
    const rows = waiting(world, xunshiDalei === '1' ? 'periodic' : 'special', yuefen)
      .filter(({ task }) => task.userIds.includes(opuserid) && task.from <= dayOf() && task.from < task.to)
      .map(one => ({ ...one, metres: world.metresTo(one.tower.id, latitudeBaidu, longitudeBaidu) }))
      .sort((a, b) => a.metres - b.metres)
    return yes(
      rows.map(({ tower, task, metres }) => ({ ...patrolTower(world, tower, user!, metres), ...workOf(world, task) })),
    )
  },

  ...warnings('periodic', ['getBzAllLine', 'popsbzyxjmx', 'olvuTowerOwnerZYList']),
  ...warnings('special', ['getBzAllLine2', 'popsbzxxjmx', 'olvuTowerOwnerZXList']),
  'GET /xunshi/getBzEmps': ({ deptId }, world) => ({
    t: team(world, deptId).map(({ id, empName }) => ({ id, empName })),
  }),
  'GET /xunshi/towerDetail': ({ towerId, dateStr, major }, world) =>
    yes(
      visitsAt(world, towerId)
        .filter(visit => visit.major === major && within(visit.intime, '', dateStr.slice(0, 7)))
        .map(({ intime, userid }) => ({ intime, opusername: world.person(userid)?.empName }))
        .reverse(),
      '1',
    ),
  'POST /olvuDetectionWarn/findPageByLineMonth'(params, world) {
    // the name comes as it was typed
    const rows = linesFor(world, { lineName: encodeURI(params.lineName ?? '') }).map(
      ({ id: lineId, name: lineName }) => ({
        lineId,
        lineName,
        ...warningCounts(dueBy(world, params.month).filter(one => one.lineId === lineId)),
      }),
    )
    return page(rows, params.pageNo, params.pageSize)
  },

  'GET /bas/getBanzuAndLineNum'(params, world) {
    const lines = linesFor(world, params)
    return [...new Set(lines.map(line => line.officeId))].map(id => {
      // The lines were filtered before the grouping, so a team's numbers cover its matching lines
      // and not all it has.
      const ofTeam = lines.filter(line => line.officeId === id)
      return { id, name: officeName(id), lineNum: ofTeam.length, ...counts(ofTeam, reached(world, params)) }
    })
  },
  'GET /bas/getAllLine': (params, world) => ({
    lineList: params.status === '2' ? undefined : lineRows(params, world),
    dianyaList: params.status === '1' ? undefined : world.dictionaries.VOLTAGE_GRADE,
  }),
  'GET /bas/getLineByBanzu': lineRows,
  'GET /bas/getTowerOpDetailList'(params, world) {
    const done = reached(world, params)
    return lineOf(world, params.lineId).towers.map(({ id, towerNo, orders }) => ({
      id,
      towerNo,
      ordernum: orders,
      status: Number(done.has(id)),
    }))
  },
  'GET /xunshi/getOlvuJobOpList'(params, world) {
    // Without `towerNoEnd` the range is a single tower. The numbers are compared as numbers, so
    // "003" to "010" takes 3 to 10 and leading zeros do not matter.
    const { opuserid, opstatus, lineId, towerNo, towerNoEnd = towerNo } = params
    const rows = records(world, params)
      .filter(visit => fits(opuserid, visit.userid) && fits(opstatus, visit.opstatus))
      .flatMap(visit => {
        // A visit to a tower that the world does not know is dropped, because the steps below read
        // the tower.
        const tower = world.tower(visit.towerId)
        return tower ? { visit, tower } : []
      })
      .filter(
        ({ tower }) =>
          fits(lineId, tower.lineId) && (!towerNo || (+tower.towerNo >= +towerNo && +tower.towerNo <= +towerNoEnd)),
      )
      .reverse()
      .sort((a, b) => b.visit.intime.localeCompare(a.visit.intime))
    // Paging comes before the mapping, so people are looked up for the rows of this page alone.
    // The sort above is stable and follows a reversal, so of two visits with the same time the
    // later recorded one comes first.
    return page(rows, params.pageNo, params.pageSize).t.list.map(({ visit, tower }) => ({
      opid: visit.opid,
      opobjid: tower.id,
      opobjname: tower.towerName,
      major: visit.major,
      opstatus: visit.opstatus,
      intime: visit.intime,
      opuserid: visit.userid,
      opusername: world.person(visit.userid)?.empName,
    }))
  },
}
