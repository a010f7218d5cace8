/*
 * Answers the monthly reports and the area analysis, both built on the towers due in a month. The
 * reports narrow them by kind of work and voltage level, then count by office or line; the ids
 * they give out lead to the list of unreached towers, so planOfLevel and the split in that answer
 * must agree. The area analysis sorts the same towers by a name, an office's or a person's, and
 * area makes all its charts from that one selection.
 */
import type { PlanAnswer } from '@/modules/statistics/reports/monthReport'
import { type Answers, Reply, yes } from '../answers'
import { addMenus } from '../menus'
import { type Kind, monthPlans, tasks } from '../tasks/work'
import { teams, type World } from '../world'
import { counts, type Due, dueTowers, fits, officeName, percentOf, towerRow } from './due'

addMenus(
  '统计',
  700,
  ['周期月报', 'monthReport'],
  ['特殊月报', 'monthReport_teshu'],
  ['监察月报', 'monthReport_jiancha'],
)
addMenus('统计', 715, ['工区分析', 'areaAnaylze'])

/**
 * The level comes as a label such as "220kV" while a line holds the bare grade, so the unit is
 * added before comparing. No level lets every line pass.
 */
const due = (world: World, kind: Kind, month: string, level?: string) =>
  dueTowers(world, [kind], month).filter(({ line }) => fits(level, `${line.voltageGrade}kV`))
const lines = (towers: Due[]) => ({
  list: counts(towers, 'line').map(({ line, officeId, percent }) => ({
    lineName: line.name,
    officeName: officeName(officeId),
    percent,
  })),
})

/** A team's plan for the lines of one voltage level is a plan of its own. */
const levelMark = '@'
/**
 * Joins 'p1' and '220kV' to 'p1@220kV'; a missing or empty level is filtered out, leaving the bare
 * 'p1'.
 */
const planOfLevel = (id?: string, level?: string) => [id, level].filter(Boolean).join(levelMark)

/** A task is one tower to reach; a team's towers are shared out among its people. */
function area(world: World, month: string, names: string[], nameOf: (due: Due) => string | undefined) {
  // The order of the kinds gives typeMap its names '1', '2' and '3'. Towers whose name is missing
  // or not in the list drop out here, before anything is counted.
  const kinds = (['periodic', 'special', 'supervision'] as const).map(kind =>
    due(world, kind, month).filter(one => names.includes(nameOf(one) ?? '')),
  )
  // Each kind was made unique by itself, so a tower due for both periodic and special work counts
  // twice.
  const all = kinds.flat()
  const tally = (towers: Due[]) => ({
    complete: towers.filter(tower => tower.reached).length,
    uncomplete: towers.filter(tower => !tower.reached).length,
  })
  // Every name gets a row, with zeros if it has no towers. The grade is the bare number here, not
  // the label with kV.
  const taskMap = (grade?: string) =>
    names.map(name => ({
      name,
      ...tally(all.filter(one => nameOf(one) === name && fits(grade, one.line.voltageGrade))),
    }))
  return {
    taskMap: taskMap(),
    taskMap1: taskMap('220'),
    taskMap2: taskMap('110'),
    typeMap: kinds.map((towers, at) => ({ name: String(at + 1), value: towers.length })),
    listMap: [
      { name: '已完成', value: tally(all).complete },
      { name: '未完成', value: tally(all).uncomplete },
    ],
  }
}

export const answers: Answers = {
  'GET /tongji/voltageLevelList': (_asked, world) =>
    world.dictionaries.VOLTAGE_GRADE.map(({ label }) => ({ label, value: label })),
  'GET /tongji/getOfficeList': () => yes(Object.values(teams), '1'),

  'GET /tongji/whTaskMonthOfficeCompleteList': ({ monthStr, voltageLevel }, world): Partial<PlanAnswer> => ({
    list: counts(due(world, 'periodic', monthStr, voltageLevel), 'office').map(({ officeId, all, percent }) => ({
      id: planOfLevel(
        monthPlans(world).find(
          plan => plan.kind === 'periodic' && plan.month === monthStr && plan.officeId === officeId,
        )?.id,
        voltageLevel,
      ),
      officeName: officeName(officeId),
      allokcs: all,
      percent,
    })),
  }),
  'GET /tongji/whTaskMonthLineCompleteList': ({ monthStr, voltageLevel }, world) =>
    lines(due(world, 'periodic', monthStr, voltageLevel)),
  'GET /tongji/getWeixunGantaForMonthTask': ({ id }, world) => {
    // Undoes planOfLevel: 'p1@220kV' gives the plan and its level, while a bare id leaves the
    // level undefined and so sets no condition. The task is looked up by the uncut id.
    const [planId, level] = id.split(levelMark)
    const plan = monthPlans(world).find(one => one.id === planId)
    const task = tasks(world).find(one => one.id === id)
    if (task)
      return due(world, task.kind, task.from.slice(0, 7))
        .filter(one => !one.reached && task.towerIds.includes(one.tower.id))
        .map(towerRow)
    // An id that is neither a task's nor a plan's gets an empty list, not an error.
    if (!plan) return []
    return due(world, plan.kind, plan.month, level)
      .filter(one => one.officeId === plan.officeId && !one.reached)
      .map(towerRow)
  },

  'GET /tongji/whTaskVisitaOfficeCompleteList': ({ endDateStr, xunshiDalei, voltageLevel }, world) => {
    if (xunshiDalei !== '2') return new Reply(400)
    // The chart shows reached and unreached shares side by side: 1 of 3 gives 33.33 and 66.67.
    const rows = counts(due(world, 'special', endDateStr, voltageLevel), 'office')
    return {
      list: rows.map(({ officeId, percent }) => ({ officeName: officeName(officeId), percent })),
      chartDatas: {
        month: endDateStr,
        unitname: rows.map(row => officeName(row.officeId)),
        gtddl: rows.map(row => row.percent.toFixed(2)),
        ngtddl: rows.map(({ all, done }) => percentOf(all - done, all).toFixed(2)),
      },
    }
  },
  'GET /tongji/whTaskVisitaLineCompleteList': ({ endDateStr, xunshiDalei, workContent, voltageLevel }, world) => {
    // The first condition wins: workContent matters just when xunshiDalei is not '2'.
    if (xunshiDalei === '2') return lines(due(world, 'special', endDateStr, voltageLevel))
    if (workContent === '2') return lines(due(world, 'supervision', endDateStr, voltageLevel))
    return new Reply(400)
  },

  'GET /tongji/workAreaData': ({ month }, world) => {
    // The set keeps each office once, in the order of its first line.
    const unitname = [...new Set(world.lines.map(line => officeName(line.officeId) ?? ''))]
    const figures = area(world, month, unitname, one => officeName(one.officeId))
    return { ...figures, unitname, taskMap3: figures.taskMap }
  },
  'GET /tongji/workSectionData': ({ month, officeId }, world) => {
    const username = world.people.filter(person => person.office.id === officeId).map(person => person.empName)
    // Runs of ten order numbers go to one person and the runs take turns: with three people, 10 to
    // 19 fall to the second and 30 to 39 to the first again. Another office's towers, or an office
    // without people, give undefined, and area leaves those out.
    const whose = (one: Due) =>
      one.officeId === officeId ? username[Math.floor(one.tower.orders / 10) % username.length] : undefined
    return { ...area(world, month, username, whose), username }
  },
}
