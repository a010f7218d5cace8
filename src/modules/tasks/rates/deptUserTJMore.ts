import { reactive } from 'vue'
import { context } from '@/core/context'
import { getNowDate } from '@/core/dates'
import { showToastTop } from '@/core/feedback'
import { asList } from '@/core/locals'
import { whenOutdated } from '@/core/renewal'
import { defectSeries, patrolSeries } from '@/domain/statistics/series'
import type { Slice } from '@/kit/chart/charts'
import { askedAhead } from '@/kit/load'
import { tableOf } from '@/kit/report/figures'
import type { Column } from '@/kit/table/columns'
import { periods } from './assumed'
import { byUserPanel, deptPatrolTJ, panel, periodText, ring } from './panels'
import type { Figure } from './rates'

export interface MyTower {
  towerName?: string
  towerNo?: string
  planTime?: string
  xsTime?: string
  opuserName?: string
  /** "0": it is not due. */
  isDxs?: string
  isQuexian?: string
}
interface MyDefect {
  /** "3" is the worst. */
  defectLevels?: string
  levelsName?: string
  towerName?: string
  defectContent?: string
  dayTime?: string
}
const kinds = { 廊道巡视: 'langdaoNums', 杆塔本体: 'bentiNums', 无人机: 'wrjNums' } as const
type MyPatrols = {
  deptPatrolTJApp: Partial<Record<'yhqxAllNums' | (typeof kinds)[keyof typeof kinds], Figure>>
  qxData: Slice[]
}
type Shares = Record<'zcXsNums' | 'tsXsNums', Figure> & Record<'zcXsData' | 'tsXsData', Slice[]>

const faulty = (tower: MyTower) => String(tower.isQuexian) === '1'
const towerColumns: Column<MyTower>[] = [
  {
    label: '状态',
    narrow: true,
    badge: true,
    text: tower => (faulty(tower) ? '!' : '√'),
    tone: tower => (faulty(tower) ? 'warn' : 'good'),
  },
  { label: '巡视杆塔', text: tower => tower.towerName },
  { label: '计划巡视日期', text: tower => tower.planTime },
  { label: '最近巡视日期', text: tower => tower.xsTime },
  { label: '巡视人员', text: tower => tower.opuserName },
]
const tones: Record<string, 'bad' | 'warn'> = { 3: 'bad', 2: 'warn' }
const defectColumns = (date: string): Column<MyDefect>[] => [
  {
    label: '状态',
    narrow: true,
    text: defect => defect.levelsName,
    tone: defect => tones[String(defect.defectLevels)],
  },
  { label: '巡视杆塔', text: defect => defect.towerName },
  { label: '缺陷描述', text: defect => defect.defectContent },
  { label: date, text: defect => defect.dayTime },
]
/** The fourth filter of the towers, "按区段". */
export const bySection = 4

/** The user's own patrols, towers and defects, and two rankings with those of others. */
export function deptUserTJMoreCtrl() {
  const me = { opuserId: context.user.id }
  /** Makes the function that returns a list. Its filters work on the phone: it is asked for again only when outdated. */
  function listOf<Row>(path: string) {
    const ask = () => askedAhead(async () => asList((await deptPatrolTJ<Row[]>(path, me)).t as Row[]))
    let rows = ask()
    // ahead of the panels below, which show it
    whenOutdated(() => void (rows = ask()))
    return () => rows()
  }

  const patrols = panel(
    '我的巡视',
    ['今日', '本月'],
    async type => {
      const { t } = await deptPatrolTJ<MyPatrols>('deptUserXsData', { type, ...me })
      const counts = t?.deptPatrolTJApp ?? {}
      return {
        // today, "2024-05-17", or this month, "2024-05"
        period: getNowDate().slice(0, type === 1 ? 10 : 7),
        charts: [ring('发现缺陷', counts.yhqxAllNums, t?.qxData)],
        strips: Object.entries(kinds).map(([label, member]) => ({ label, value: counts[member], cells: 29 })),
      }
    },
    { opensOn: 2 },
  )
  const shares = panel(
    '巡视情况',
    periods,
    async type => {
      const { t } = await deptPatrolTJ<Shares>('deptUserXsTowerData', { type, ...me })
      return {
        period: periodText(type),
        charts: [ring('正常巡视', t?.zcXsNums, t?.zcXsData), ring('特殊巡视', t?.tsXsNums, t?.tsXsData)],
      }
    },
    { opensOn: 2 },
  )

  const myTowerList = listOf<MyTower>('deptUserMyTowers')
  /** The tower numbers as the user types them. */
  const section = reactive({ start: '', end: '' })
  /** The first and the last tower number that was searched for. A tap on any filter ends the search. */
  let searchedSection: number[] | undefined
  /** `filter` is the chosen filter of the panel below, counted from 1. */
  function passes({ isDxs, isQuexian, towerNo }: MyTower, filter: number) {
    const [onlyDue, onlyFaulty] = [2, 3]
    if (filter === onlyDue) return String(isDxs) !== '0'
    if (filter === onlyFaulty) return String(isQuexian) !== '0'
    if (!searchedSection) return true
    const [first, last] = searchedSection
    return !!towerNo && Number(towerNo) >= first && Number(towerNo) <= last
  }
  const towers = panel('我的杆塔', ['全部', '待巡视', '有缺陷', '按区段'], async filter => {
    const rows = (await myTowerList()).filter(tower => passes(tower, filter))
    return { table: tableOf(rows, towerColumns), narrowedTo: searchedSection && `${searchedSection.join('~')}号` }
  })
  towers.onChoice = () => (searchedSection = undefined)
  async function selectBySection() {
    if (!section.start.trim() || !section.end.trim()) return showToastTop('请输入杆塔号')
    const [first, last] = [Number(section.start), Number(section.end)]
    // the search goes on: it finds nothing, which empties the table
    if (first > last) showToastTop('起始杆塔号小于结束杆塔号')
    searchedSection = [first, last]
    await towers.load()
  }

  const myQxList = listOf<MyDefect>('deptUserMyQxList')
  /** The user has tapped on a filter. From then on the column of dates has another name. */
  let hasFiltered = false
  const defects = panel('我的缺陷', ['全部', '一般', '严重', '危急'], async filter => {
    // the other levels are hidden, so that a defect of an unknown level passes every filter
    const hidden = filter === 1 ? [] : ['1', '2', '3'].filter(level => Number(level) !== filter - 1)
    const rows = (await myQxList()).filter(defect => !hidden.includes(String(defect.defectLevels)))
    return { table: tableOf(rows, defectColumns(hasFiltered ? '发现日期' : '最近巡视日期')) }
  })
  defects.onChoice = () => (hasFiltered = true)

  return {
    towers,
    section,
    selectBySection,
    panels: [
      patrols,
      shares,
      towers,
      defects,
      byUserPanel('巡视排名', 'deptUserXsDescData', me, patrolSeries('无人机巡视')),
      byUserPanel('缺陷排名', 'deptUserQxDescData', me, defectSeries),
    ],
  }
}
