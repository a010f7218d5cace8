import type { DictItem } from '@/core/dicts'
import { httpBare, type Params } from '@/core/http'
import { asList } from '@/core/locals'
import { isRenewing } from '@/core/renewal'
import { type AnalysedTask, narrowing, taskColumns, typeAndGrade } from '@/domain/tasks/taskAnalysis'
import { showWeixunGanta } from './unpatrolled'
import { listFilter } from '@/kit/filter/listFilter'
import { tableOf } from '@/kit/report/figures'
import { reportScreen } from '@/kit/report/reportScreen'
import { statisticsMonths } from '../periods'
import { teams, tongji, usualLevel, weixunHint } from './shared'

/** The voltage levels, which come as records or as bare texts. */
async function levels() {
  const request = { method: 'get', url: '/bas/getVoltageLevelList', timeout: 5000 } as const
  return asList(await httpBare<(DictItem | string)[]>(request)).map(level =>
    typeof level === 'string' ? { label: level, value: level } : level,
  )
}
const unpatrolled = ({ id, deptId, name, lineName }: AnalysedTask) =>
  showWeixunGanta('/tongji/getWeixunGantaForMonthTask', { id }, () => deptId, name || lineName)

/**
 * How far each task of a month has come. Team, type and grade go to the server. Level and line are searched for among
 * the loaded tasks.
 */
export function taskAnaylzeCtrl() {
  const period = statisticsMonths()
  const office = narrowing('班组', teams)
  const kind = typeAndGrade()
  /** The tasks that were loaded last, for a search. */
  let datasTemp: AnalysedTask[] | undefined
  let latestParams: Params | undefined
  /** The next `load` is for a search, and needs no request. */
  let isSearch = false
  /** The table shows what was searched for. */
  let showsFound = false
  const filter = listFilter(
    [
      { key: 'voltageLevel', label: '电压等级', offers: levels },
      { key: 'lineName', label: '线路名称' },
    ],
    { search: () => (isSearch = true) },
  )

  async function load(conditions: Params) {
    const loaded = isSearch ? datasTemp : undefined
    isSearch = false
    if (!isRenewing()) showsFound = !!loaded
    const isFound = showsFound
    let tasks = loaded ?? []
    if (!loaded) {
      const params = { monthStr: period.yearMonth, officeId: office.value(), ...kind.params() }
      latestParams = params
      // a search must not look through the tasks of the former month or team
      datasTemp = undefined
      tasks = asList((await tongji<{ t: AnalysedTask[] }>('findTaskAnaylzeList', params, 40_000)).t)
      if (params === latestParams) datasTemp = tasks
    }
    // after each load only the usual level of the user's company is shown, until he searches
    const companyLevel = isFound ? undefined : await usualLevel()
    // some tasks name their level by its value, others by its label
    const { voltageLevel: chosen = '', voltageLevelLabel: chosenLabel = '' } = filter.inForce()
    const wanted = companyLevel ? [companyLevel] : [chosen, chosenLabel].filter(Boolean)
    const line = String(conditions.lineName).trim()
    const lists = tasks.filter(
      ({ voltageLevel = '', lineName }) =>
        (!wanted.length || wanted.includes(voltageLevel)) && (lineName ?? '').includes(line),
    )
    // the filter above may still name another level
    const isOtherChosen = !!chosen && ![chosen, chosenLabel].includes(companyLevel ?? '')
    return {
      narrowedTo: companyLevel && isOtherChosen ? `本次只显示${companyLevel}` : companyLevel,
      table: tableOf(lists, taskColumns, {
        tap: task => Number(task.percent) !== 100 && (() => unpatrolled(task)),
        hint: weixunHint,
      }),
    }
  }
  return reportScreen({
    title: '任务到位分析',
    period,
    filter,
    views: [{ choosers: [office, ...kind.choosers], load }],
  })
}
