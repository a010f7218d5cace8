/*
 * Builds the boards that count defects, hazards or either of them by grade, for a city or for the
 * province. The level selects the paths and the parameter that narrows a request to a unit. The
 * top loader delivers the units that can be tapped, and the id of a tapped one comes back to the
 * panel loaders with the place of the chosen kind. Period and grade are read when a loader runs,
 * so a later choice changes nothing until the next load.
 */
import { context } from '@/core/context'
import { axisChart } from '@/kit/chart/charts'
import { drillBoard } from '@/kit/report/drillBoard'
import { askFigures } from '../askFigures'
import { statisticsDays } from '../periods'
import type { Figure } from '../reports/shared'
import type { GradeCounts } from './assumed'
import { each, gradeFilter, type Level, unitsOf } from './shared'

/** `dangerRecordType` has other values here than in danger records, where 1 is a hazard and 2 a defect. */
const kinds = { defect: { name: '缺陷', dangerRecordType: 1 }, hazard: { name: '隐患', dangerRecordType: 2 } }
/**
 * `unit` is the name of the request parameter that carries the id of a tapped unit.
 */
const levels = {
  city: {
    units: '/dishi/dangerRangeDataDS',
    today: '/dishi/todayDangerDataDS',
    month: '/dishi/monthDangerData',
    unit: 'deptId',
  },
  province: {
    units: '/tongji/dangerRangeData',
    today: '/tongji/todayDangerData',
    month: '/tongji/monthDangerData',
    unit: 'companyId',
  },
}
/**
 * The order counts: today's lists have no member names, so [0, 2, 0] means two serious ones by
 * place alone.
 */
const grades = [
  { name: '一般', member: 'general', color: '#0098D9' },
  { name: '严重', member: 'serious', color: '#DEB92D' },
  { name: '危急', member: 'critical', color: '#C12E34' },
] as const
/**
 * Turns rows into one series for each grade. Rows {general: 3, serious: 1} and {general: 2} give
 * [3, 2], [1, undefined] and [undefined, undefined]; a missing figure keeps its place, so the
 * others stay under their own names.
 */
const byGrade = (rows?: GradeCounts[], shape?: 'line') =>
  grades.map(({ name, member, color }) => ({ name, color, shape, data: each(rows, member) }))

interface Edition {
  level: Level
  /** What is counted. Where that is both, the user chooses one of them. */
  counts: readonly (keyof typeof kinds)[]
  /** The chosen voltage grade applies to today's figures too. */
  gradedToday?: boolean
}

/** Defects or hazards by grade: of each unit, of today, and month by month. */
export function dangerStatisticalCtrl({ level, counts, gradedToday }: Edition) {
  const paths = levels[level]
  const period = statisticsDays()
  const grade = gradeFilter(level)
  const names = counts.map(kind => kinds[kind].name)
  /** `kind` is the place of the chosen kind in `counts`. */
  const kindAndUnit = (kind: number, unitId?: string) => ({
    dangerRecordType: kinds[counts[kind]].dangerRecordType,
    [paths.unit]: unitId,
  })
  // The province has no chooser, so its grade keeps the initial empty choice and `voltageGrade` is
  // undefined.
  const periodAndGrade = () => ({ firstDateStr: period.from, endDateStr: period.to, ...grade.params() })

  return drillBoard({
    title: `${names.join('')}统计`,
    period,
    whole: (level === 'city' && context.user.companyName) || '全省',
    kinds: names.length > 1 ? names : undefined,
    choosers: grade.choosers,
    async top(kind) {
      type Body = { provinceCount: Figure; companyName: string[]; maplList: GradeCounts[] }
      const params = { ...kindAndUnit(kind), ...periodAndGrade() }
      // Names and rows are matched by place, for the bars as well as for the ids of the units.
      const { provinceCount, companyName, maplList } = await askFigures<Body>(paths.units, params)
      return {
        summary: [[`${names[kind]}总数`, provinceCount]],
        charts: [axisChart({ names: companyName, series: byGrade(maplList), tools: true })],
        units: unitsOf(companyName, each(maplList, 'id')),
      }
    },
    panels: [
      {
        label: '今日',
        async load(unitId, kind) {
          // True only if a grade is chosen that today's request will not carry. The panel then
          // says so, since the monthly figures beside it do follow the grade.
          const ignoresGrade = !gradedToday && !!grade.params().voltageGrade
          const params = { ...kindAndUnit(kind, unitId), ...(gradedToday && grade.params()) }
          const { list, list1 } = await askFigures<{ list: Figure[]; list1: Figure[] }>(paths.today, params)
          const series = [
            { name: '今日消除', data: list, color: '#2B821D' },
            { name: '今日新增', data: list1, color: '#C12E34' },
          ]
          // Without either list the chart gets no names at all, instead of three grades with
          // nothing above them.
          return {
            period: '今日',
            narrowedTo: ignoresGrade ? '今日数据不分电压等级' : undefined,
            charts: [axisChart({ names: list || list1 ? grades.map(({ name }) => name) : [], series, tools: true })],
          }
        },
      },
      {
        label: '按月',
        async load(unitId, kind) {
          type Body = { monthList: string[]; maplList: GradeCounts[] }
          const params = { ...kindAndUnit(kind, unitId), ...periodAndGrade() }
          const { monthList, maplList } = await askFigures<Body>(paths.month, params)
          return {
            charts: [axisChart({ names: monthList, time: true, series: byGrade(maplList, 'line'), tools: true })],
          }
        },
      },
    ],
  })
}
