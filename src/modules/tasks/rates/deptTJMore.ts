/*
 * Loads the patrol figures of the signed-in user's department for a page of panels. The `top`
 * panel shares one `chosen` record of year, quarter and month with `choosePeriod`: the loaders
 * read it when they run, so a period is set there first and the panel loaded afterwards. A new day
 * moves that record on. The other panels offer week, month and quarter and do not read it.
 */
import { reactive } from 'vue'
import { context } from '@/core/context'
import { choose } from '@/core/feedback'
import { onNewDay } from '@/core/renewal'
import { defectSeries, hazardSeries, patrolSeries } from '@/domain/statistics/series'
import { figure, type Slice } from '@/kit/chart/charts'
import { tableOf } from '@/kit/report/figures'
import { periods, type TroubledTower } from './assumed'
import { byUserPanel, deptPatrolTJ, panel, type PanelFigures, periodText, ring } from './panels'
import type { Figure } from './rates'

const quarters = ['第一季度', '第二季度', '第三季度', '第四季度']
const kinds = { 廊道巡视: 'langdaoTowers', 杆塔本体: 'bentiTowers', 无人机: 'wrjTowers' } as const
type PlanFigures = Record<'planXDL' | (typeof kinds)[keyof typeof kinds], Figure>
type Patrols = Record<'zcPartrolNums' | 'tsPartrolNums', Figure> & Record<'zcData' | 'tsData', Slice[]>

/**
 * Months count from 1 here, and the quarter follows from them: May is 5, and 5 / 3 rounded up
 * gives quarter 2.
 */
function thisMonth() {
  const now = new Date()
  const month = now.getMonth() + 1
  return { year: now.getFullYear(), nowJiDu: Math.ceil(month / 3), checkQxMonth: month }
}
/** The patrols of the user's department: its plans, their completion, and what its people have done. */
export function deptTJMoreCtrl() {
  const { deptId } = context.user
  let today = thisMonth()
  // A copy, so that a choice of the user leaves `today` as it was for the comparison on a new day.
  const chosen = reactive({ ...today })
  onNewDay(() => {
    const former = today
    today = thisMonth()
    // what the user has chosen of a year ends with that year
    const isOver = former.year !== today.year
    // A choice equal to the former period moves on with the calendar, another stays. From 31 March
    // to 1 April quarter 1 becomes 2, but a chosen quarter 4 remains; over New Year both are
    // reset.
    if (isOver || chosen.nowJiDu === former.nowJiDu) chosen.nowJiDu = today.nowJiDu
    if (isOver || chosen.checkQxMonth === former.checkQxMonth) chosen.checkQxMonth = today.checkQxMonth
    chosen.year = today.year
  })
  // A function, since the year in the labels can change while the page is open.
  const months = () => Array.from({ length: 12 }, (_, at) => `${chosen.year}-${String(at + 1).padStart(2, '0')}`)

  async function loadTypesTjData(type: number): Promise<PanelFigures> {
    const { year, nowJiDu } = chosen
    const { t } = await deptPatrolTJ<PlanFigures>('deptTypeTowers', { year, type, nowJiDu, deptId })
    return {
      gauge: { percent: figure(t?.planXDL), words: type === 1 ? ['正常计划', '下达率'] : ['巡视', '覆盖率'] },
      strips: Object.entries(kinds).map(([label, member]) => ({ label, value: t?.[member], cells: 14 })),
    }
  }
  async function loadQXYHTjData(): Promise<PanelFigures> {
    const { year, checkQxMonth: month } = chosen
    const { t } = await deptPatrolTJ<TroubledTower[]>('deptQXYHTowers', { year, month, deptId })
    const table = tableOf(t as TroubledTower[], [
      { label: '杆塔', text: tower => tower.towerName },
      { label: '缺陷', text: tower => tower.qxNums },
      { label: '隐患', text: tower => tower.yhNums },
    ])
    return { table }
  }
  /** "缺陷隐患", the third choice of `top`: the towers with problems. */
  const problems = 3
  /** What the user chooses from: months for the towers with problems, quarters for the plans. */
  const periodsOf = (type: number) =>
    type === problems ? ([months(), 'checkQxMonth'] as const) : ([quarters, 'nowJiDu'] as const)
  function periodOf(type: number) {
    const [labels, member] = periodsOf(type)
    // Choices count from 1, the labels from 0: month 3 is `labels[2]`.
    return labels[chosen[member] - 1]
  }
  // `panel` loads as soon as it is made, so `chosen`, `problems` and the loaders have to exist by
  // now.
  const top = panel(
    '巡视计划',
    ['计划下达', '巡视覆盖', '缺陷隐患'],
    type => (type === problems ? loadQXYHTjData() : loadTypesTjData(type)),
    { period: periodOf },
  )
  async function choosePeriod() {
    const [labels, member] = periodsOf(top.chosen)
    const at = await choose(
      '选择查询',
      labels.map((text, at) => ({ text: at + 1 === chosen[member] ? `${text}√` : text })),
    )
    // Closed without a choice: the period and the figures stay as they are.
    if (at === undefined) return
    chosen[member] = at + 1
    await top.load()
  }

  const patrols = panel(
    '巡视情况',
    periods,
    async type => {
      const { t } = await deptPatrolTJ<Patrols>('deptPatrolTowers', { type, deptId })
      return {
        period: periodText(type),
        charts: [ring('正常巡视', t?.zcPartrolNums, t?.zcData), ring('特殊巡视', t?.tsPartrolNums, t?.tsData)],
      }
    },
    { opensOn: 2 },
  )
  return {
    top,
    choosePeriod,
    topPeriod: () => periodOf(top.chosen),
    panels: [
      patrols,
      byUserPanel('人员巡视', 'deptUserXsTowers', { deptId }, patrolSeries()),
      byUserPanel('人员发现缺陷', 'deptUserQxTowers', { deptId }, defectSeries),
      byUserPanel('人员发现隐患', 'deptUserYhTowers', { deptId }, hazardSeries),
    ],
  }
}
