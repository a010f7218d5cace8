import { type Answer, http } from '@/core/http'
import { asList } from '@/core/locals'
import { getQuanXian } from '@/core/roles'
import { goto } from '@/core/screens'
import { type CountedTower, towerColumns } from './unpatrolled'
import { figure } from '@/kit/chart/charts'
import { type Condition, listFilter } from '@/kit/filter/listFilter'
import { tableOf } from '@/kit/report/figures'
import { reportScreen } from '@/kit/report/reportScreen'
import type { View } from '@/kit/report/reportTable'
import { barredDays, statisticsDays } from '../periods'
import { dragFlags, type ReachedRow } from './assumed'
import { asChoices, officesBelow } from '@/domain/pick/offices'
import { listedOf, nameColumns, rate } from './reached'
import { tongji } from './shared'

export interface TowerRow extends ReachedRow {
  deptId?: string
  lineId?: string
}

const conditions: Condition[] = [
  { key: 'bzType', param: 'shudihuaType', label: '班组类型', dict: 'banzhu_type' },
  { key: 'voltageGrade', label: '电压等级', dict: 'VOLTAGE_GRADE' },
  {
    key: 'deptId',
    label: '班组',
    offers: async () => asChoices(await officesBelow()),
    empties: ['lineId', 'lineIdLabel'],
  },
  {
    key: 'lineId',
    label: '线路',
    async offers({ deptId }) {
      const { t } = await http<{ id: string; lineName: string }[]>({
        method: 'get',
        url: '/danger/getLineByOffice',
        params: { deptId },
      })
      return asList(t).map(({ id, lineName }) => ({ value: id, label: lineName }))
    },
  },
]
const withoutLabels = { deptId: '班组', lineId: '线路' }
/** How many towers were not patrolled. Where the counts are missing, "查看" still opens the list of these towers. */
function unreached({ zgts, yxsgts }: TowerRow) {
  const [all, reached] = [figure(zgts), figure(yxsgts)]
  return all === undefined || reached === undefined ? '查看' : all - reached
}

/** How many towers were patrolled in a period, and how many were not. A tap on a number lists the towers. */
export function towerAnaylzeCtrl() {
  const period = statisticsDays({ refuses: { from: barredDays, to: barredDays } })
  const filter = listFilter(conditions, { button: '查询' })

  /** `without` is a condition that this view's request does not take. */
  const view = (by: keyof typeof dragFlags, path: string, without?: 'deptId' | 'lineId'): View => {
    return {
      label: `按${nameColumns[by].label}`,
      async load() {
        const days = { startDateStr: period.from, endDateStr: period.to }
        // a user who is not shown the filter sends its conditions too, all empty
        const conditions = filter.params()
        const voltageGrade = String(conditions.voltageGrade)
        /** What a tap on a row's number does: opens the towers that it counts, patrolled (1) or not (2). */
        const towers = (type: '1' | '2') => (row: TowerRow) => () => {
          const { deptId, lineId } = row
          goto('towerDetail', {
            type,
            ...days,
            voltageGrade,
            deptId,
            lineId,
            dragFlag: dragFlags[by],
            of: listedOf(row),
          })
        }
        const { t } = await tongji<Answer<TowerRow[]>>(path, {
          ...days,
          ...conditions,
          ...(without && { [without]: undefined }),
        })
        return {
          narrowedTo: without && conditions[without] ? `本表含全部${withoutLabels[without]}` : undefined,
          table: tableOf<TowerRow>(
            t,
            [
              nameColumns[by],
              { label: '已巡视', text: row => row.yxsgts ?? '查看', tap: towers('1') },
              { label: '未巡视', text: unreached, tap: towers('2') },
              rate,
            ],
            { hint: '点击数字查看杆塔' },
          ),
        }
      },
    }
  }
  const seesAll = getQuanXian() === 3
  return reportScreen({
    title: '杆塔巡视分析',
    period,
    loadsOn: 'search',
    filter: seesAll ? filter : undefined,
    views: [
      view('office', 'basCInspAnsListByOffice', 'lineId'),
      view('line', 'basCInspAnsListByLine', 'deptId'),
      view('section', 'basCInspAnsListBySection'),
    ],
    // the screen can be used during a load
    uncovered: true,
    emptiedBy: 'search',
  })
}

interface TowerDetailParams {
  /** 1 the towers that were patrolled, 2 the others. */
  type: string | number
  startDateStr: string
  endDateStr: string
  voltageGrade?: string
  deptId?: string
  lineId?: string
  dragFlag?: string
  /** The name of the team or line whose towers they are. */
  of?: string
}
export function towerDetailCtrl({ type, of, ...which }: TowerDetailParams) {
  async function load() {
    const { t } = await tongji<Answer<CountedTower[]>>('towerRecordList', { ...which, pageType: type })
    return { period: `${which.startDateStr} 至 ${which.endDateStr}`, narrowedTo: of, table: tableOf(t, towerColumns) }
  }
  return reportScreen({ title: { 1: '已巡视杆塔', 2: '未巡视杆塔' }[type] ?? '', views: [{ load }], uncovered: true })
}
