import { context } from '@/core/context'
import { asList } from '@/core/locals'
import { axisChart, figure, pieChart } from '@/kit/chart/charts'
import { chooser } from '@/kit/report/chooser'
import { reportScreen } from '@/kit/report/reportScreen'
import { monthSubtitle, statisticsMonths } from '../periods'
import { type Figure, red, teams, tongji } from './shared'

interface Tasks {
  name?: string
  complete?: Figure
  uncomplete?: Figure
}
interface Count {
  name: string
  value: Figure
}
/** The tasks of a month, by unit: the work areas of the company, or the people of one team. */
interface AreaAnswer {
  /** The names of the work areas. */
  unitname: string[]
  /** The names of the people. */
  username: string[]
  /** Each unit's tasks. */
  taskMap: Tasks[]
  /** Those on 220kV lines. */
  taskMap1: Tasks[]
  /** Those on 110kV lines. */
  taskMap2: Tasks[]
  /** Of work areas: how far their tasks have been completed. */
  taskMap3: Tasks[]
  /** All tasks by their type, and by whether they are completed. */
  typeMap: Count[]
  listMap: Count[]
}

const green = '#2B821D'
const taskTypes = new Map([
  ['1', { name: '周期', color: '#339CA8' }],
  ['2', { name: '三跨', color: '#005DA8' }],
])
const otherType = { name: '隐患', color: '#E6B600' }
const planned = (unit: Tasks) => (figure(unit.complete) ?? 0) + (figure(unit.uncomplete) ?? 0)
function completionRate(unit: Tasks) {
  const completed = figure(unit.complete) ?? 0
  return planned(unit) ? ((100 * completed) / planned(unit)).toFixed(2) : undefined
}

/** `names` are those of the units; `completion` is what the first chart draws of them. */
function charts(subtitle: string, answer: Partial<AreaAnswer>, names?: string[], completion?: Tasks[]) {
  const bars = (title: string, units: Tasks[], unitNames?: string[]) =>
    axisChart({
      title,
      subtitle,
      names: unitNames,
      stacked: true,
      unit: '个',
      axes: { values: '任务', rates: '完成率' },
      series: [
        { name: '完成', data: units.map(unit => unit.complete), color: green },
        { name: '未完成', data: units.map(unit => unit.uncomplete), color: red },
        { name: '完成率', data: units.map(completionRate), rate: '完成/全部', decimals: 2 },
      ],
    })
  // a unit without lines of this level is not among `units`, so that `names` may not fit: a unit's own name goes first
  const ofLevel = (title: string, units: Tasks[]) =>
    bars(
      title,
      units,
      units.map((unit, at) => unit.name ?? names?.[at] ?? ''),
    )
  return [
    bars('巡视任务完成统计', asList(completion), names),
    pieChart({
      title: '工区计划巡视任务',
      subtitle,
      name: '任务安排',
      slices: asList(answer.taskMap)
        .filter(planned)
        .map(unit => ({ name: unit.name ?? '', value: planned(unit) })),
    }),
    pieChart({
      title: '工区巡视任务完成统计',
      subtitle,
      name: '任务类型',
      slices: asList(answer.typeMap).map(({ name, value }) => ({
        value,
        ...(taskTypes.get(String(name)) ?? otherType),
      })),
      around: {
        name: '任务完成情况',
        slices: asList(answer.listMap).map(({ name, value }) => ({
          name,
          value,
          ...(name === '已完成' ? { color: green, pulled: true } : { color: red }),
        })),
      },
    }),
    ofLevel('220KV线路巡视任务', asList(answer.taskMap1)),
    ofLevel('110KV线路巡视任务', asList(answer.taskMap2)),
  ]
}

/** How a month's patrol tasks were completed, in the company's work areas or within one team. */
export function areaAnaylzeCtrl() {
  const period = statisticsMonths()
  const office = chooser({ label: '班组', offers: teams })
  return reportScreen({
    title: '工区巡视任务分析',
    period,
    views: [
      {
        label: '工区统计',
        async load() {
          const subtitle = monthSubtitle(period)
          const answer = await tongji<AreaAnswer>('workAreaData', { month: period.yearMonth })
          return { charts: charts(subtitle, answer, answer.unitname, answer.taskMap3) }
        },
      },
      {
        label: '班组统计',
        choosers: [office],
        tapped() {
          const own = context.user.office
          office.chosen = own && { label: own.name, value: own.id }
        },
        async load() {
          const subtitle = monthSubtitle(period)
          const answer = await tongji<AreaAnswer>('workSectionData', {
            month: period.yearMonth,
            officeId: office.chosen?.value,
          })
          return { charts: charts(subtitle, answer, answer.username, answer.taskMap) }
        },
      },
    ],
  })
}
