import type { DictItem } from '@/core/dicts'
import type { Params } from '@/core/http'
import { asList } from '@/core/locals'
import { showWeixunGanta } from './unpatrolled'
import { figure } from '@/kit/chart/charts'
import { chooser } from '@/kit/report/chooser'
import { type Figures, tableOf } from '@/kit/report/figures'
import { reportScreen } from '@/kit/report/reportScreen'
import type { View } from '@/kit/report/reportTable'
import type { Column } from '@/kit/table/columns'
import { statisticsMonths } from '../periods'
import type { PlanRow } from './assumed'
import { menuOfBottom_tjCtrl } from './menuOfBottom_tj'
import { arrivalBars, type Figure, rateColumn, red, tongji, tongjiList, weixunHint, usualLevel } from './shared'

export interface PlanAnswer {
  /** In the periodic report a team's row also has the `id` of its plan. The chart leaves out a row with `allokcs` 0. */
  list: (PlanRow & { id?: string; allokcs?: Figure })[]
  chartDatas: { month?: string; unitname?: string[]; gtddl?: Figure[]; ngtddl?: Figure[] }
}
/** Makes the charts and the table of an answer. */
type Shows = (answer: Partial<PlanAnswer>, month: string) => Figures

const title = '班组月计划分析'
const team: Column<PlanRow> = { label: '班组', text: row => row.officeName }
const reachedRate = rateColumn<PlanRow>('到达率', row => row.percent)

const periodicTeams: Shows = ({ list }, month) => {
  const drawn = asList(list).filter(row => figure(row.allokcs) !== 0)
  const unpatrolled = ({ id, officeName }: PlanAnswer['list'][number]) =>
    showWeixunGanta('/tongji/getWeixunGantaForMonthTask', { id }, tower => tower.deptId, officeName)
  return {
    charts: [
      arrivalBars(
        { title, subtitle: month, names: drawn.map(row => row.officeName ?? '') },
        drawn.map(row => row.percent),
      ),
    ],
    table: tableOf<PlanAnswer['list'][number]>(list, [team, reachedRate], {
      tap: row => figure(row.percent) !== 100 && (() => unpatrolled(row)),
      hint: weixunHint,
    }),
  }
}
const specialTeams: Shows = ({ list, chartDatas: chart }, month) => ({
  charts: [
    arrivalBars({ title, subtitle: `${chart?.month ?? month}月`, names: chart?.unitname }, chart?.gtddl, {
      name: '未到达率',
      data: chart?.ngtddl,
      color: red,
    }),
  ],
  table: tableOf(list, [team, reachedRate]),
})
const lines: Shows = ({ list }) => ({
  table: tableOf(list, [{ label: '线路', text: row => row.lineName }, reachedRate, team]),
})

/** What differs between the reports on periodic, special and supervision patrols. */
interface Twin {
  title: string
  /** The name of the request's parameter for the month. */
  month: 'monthStr' | 'endDateStr'
  views: [label: string, path: string, shows: Shows, params?: Params][]
}
const twins = (item?: string | null): Record<MonthReportParams['kind'], Twin> => ({
  zhouqi: {
    title: '周期巡视月报',
    month: 'monthStr',
    views: [
      ['按班组', 'whTaskMonthOfficeCompleteList', periodicTeams],
      ['按线路', 'whTaskMonthLineCompleteList', lines],
    ],
  },
  teshu: {
    title: '特殊巡视月报',
    month: 'endDateStr',
    views: [
      ['按班组', 'whTaskVisitaOfficeCompleteList', specialTeams, { xunshiDalei: 2 }],
      ['按线路', 'whTaskVisitaLineCompleteList', lines, { xunshiDalei: 2, taskflag: 'task' }],
    ],
  },
  jiancha: {
    title: '监察巡视月报',
    month: 'endDateStr',
    views: [['按线路', 'whTaskVisitaLineCompleteList', lines, { workContent: 2, taskflag: item }]],
  },
})

export interface MonthReportParams {
  kind: 'zhouqi' | 'teshu' | 'jiancha'
  /** Given by the tabs at the foot. Of supervision patrols it is "task" or "notask": whether they run by task. */
  item?: string
}
/** How far a month's patrol plans have been completed. */
export function monthReportCtrl({ kind, item }: MonthReportParams) {
  const twin = twins(item)[kind]
  const periodic = kind === 'zhouqi'
  // `turnsToEdge`: a turn forward from March selects July, and not September
  const period = statisticsMonths({ turnsToEdge: periodic })
  const voltage = chooser({
    label: '电压等级',
    title: '',
    offers: () => tongjiList<DictItem>('voltageLevelList'),
  })
  const views = twin.views.map(([label, path, shows, params]): View => ({
    label,
    choosers: [voltage],
    async load() {
      const month = period.yearMonth
      const level = voltage.chosen
      const companyLevel = periodic && !level?.value ? await usualLevel() : undefined
      const answer = await tongji<PlanAnswer>(path, {
        [twin.month]: month,
        ...params,
        voltageLevel: level?.value || companyLevel,
      })
      // a chosen level holds for one load only; one that was chosen during this load is kept for the next
      if (voltage.chosen === level) voltage.chosen = undefined
      return { ...shows(answer, month), narrowedTo: companyLevel, shareOf: '到达率按当月计划计算' }
    },
  }))
  // a menu that opens the periodic report without its tabs hands over nothing, or the text "null"
  const withMenu = !periodic || (item ?? 'null') !== 'null'
  return reportScreen({ title: twin.title, period, views, strip: withMenu && menuOfBottom_tjCtrl() })
}
