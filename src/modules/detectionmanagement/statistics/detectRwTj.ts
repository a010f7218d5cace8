import { computed, shallowRef } from 'vue'
import { context } from '@/core/context'
import { http, ok } from '@/core/http'
import { whenOutdated } from '@/core/renewal'
import { goto } from '@/core/screens'
import { publishPeriod, statisticsPeriod } from '@/domain/statistics/period'
import { ringChart } from '@/kit/chart/rings'
import { pagedList } from '@/kit/list'
import { together } from '@/kit/load'
import type { TaskListParams } from './detectRwTjList'
import { gotoRwTjDetail, type Subject } from './rateRows'
import { type RateRow, type Station, statisticsPage, tellRefusal } from './requests'

export interface RwTjParams {
  /** The station whose tasks are counted. Without one, those of all stations are. */
  yjzRwItem?: Station
  /** Narrows the sum of all stations to the tasks of this line. */
  jcRwLineId?: string
}
/** How many tasks are done, and how many in progress. */
type Sum = Record<'ywc' | 'wwc', number>
const wholeNumber = (count: unknown) => parseInt(String(count)) || 0
const inWords = (begin: unknown, end: unknown) => `${begin} 至 ${end}`

export const doneShare = ({ ywc, wwc }: Sum) => `${(Math.round((ywc * 10_000) / (ywc + wwc || 1)) / 100).toFixed(2)}%`
const slicesOf = ({ ywc, wwc }: Sum) => [
  { name: '已完成', value: ywc, color: '#52C41A' },
  { name: '进行中', value: wwc, color: '#e2e2e2' },
]

/** How many detection tasks of a period are done: in all, and by station. Within one station, by kind of detection. */
export function detectRwTjCtrl({ yjzRwItem, jcRwLineId }: RwTjParams = {}) {
  // `own`: the period chosen here is handed to other statistics only when they are opened from here
  const period = statisticsPeriod(() => Promise.all([loadSum(), list.restart()]), { own: true })
  const { range } = period
  // forgets the last day of the period: statistics that are opened elsewhere keep its first day, but end today
  if (yjzRwItem) context.jcRwEndCreateDate = ''
  const params = () => ({
    beginCreateDate: range.begin,
    endCreateDate: range.end,
    userId: context.user.id,
    deptId: yjzRwItem?.deptId,
  })

  /** The sum and its period. If the sum of another period fails to load, this one stays. */
  const sum = shallowRef<Sum & { period: string }>()
  let latestParams: object
  async function loadSum() {
    const sumParams = { ...params(), lineId: (!yjzRwItem && jcRwLineId) || undefined }
    latestParams = sumParams
    const answer = await http<Partial<Sum> | undefined>({
      method: 'get',
      url: '/olvuXjKpiTask/getSumData',
      params: sumParams,
    })
    // another period has been chosen meanwhile
    if (sumParams !== latestParams) return
    if (!ok(answer, '1')) return tellRefusal(answer)
    if (!answer.t) return
    sum.value = {
      ywc: wholeNumber(answer.t.ywc),
      wwc: wholeNumber(answer.t.wwc),
      period: inWords(sumParams.beginCreateDate, sumParams.endCreateDate),
    }
  }

  async function rowsOf(subject: Subject, path: string) {
    const what = { method: 'get', url: `/olvuXjKpiTask/${path}`, params: params(), success: '1' } as const
    const page = await statisticsPage<RateRow>(1, what)
    return 'refused' in page ? page : page.rows.map(row => ({ row, subject }))
  }
  const loadRwXmData = () => rowsOf('item', 'getXmDataList')
  const list = pagedList(async () => {
    if (yjzRwItem) return loadRwXmData()
    const stations = await rowsOf('station', 'getYjzDataList')
    // a single station would only repeat the sum
    return Array.isArray(stations) && stations.length < 2 ? loadRwXmData() : stations
  })
  const loadRwTjData = () => together([loadSum(), list.renew()])
  void loadSum()
  whenOutdated(loadRwTjData)

  return {
    title: yjzRwItem ? `${yjzRwItem.deptName ?? ''}巡视统计` : '检测任务统计',
    period,
    sum,
    /** The period of the sum, if another one is chosen by now. */
    formerPeriod: computed(() =>
      sum.value?.period === inWords(range.begin, range.end) ? undefined : sum.value?.period,
    ),
    slices: computed(() => (sum.value ? slicesOf(sum.value) : [])),
    chart: computed(() => sum.value && ringChart(slicesOf(sum.value), doneShare(sum.value), { tip: true })),
    list,
    loadRwTjData,
    gotoYjzRwTj({ deptId, deptName }: Station) {
      publishPeriod(range)
      goto('yjzDetectRwTj', { yjzRwItem: { deptId, deptName } })
    },
    gotoXlRwTj() {
      publishPeriod(range)
      goto('detectRwXlTj', { yjzRwItem })
    },
    gotoRwTjDetail: (preset: TaskListParams = {}) => gotoRwTjDetail(range, { ...preset, yjzRwItem }),
  }
}
