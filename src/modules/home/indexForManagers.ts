import { reactive, ref } from 'vue'
import { httpBare } from '@/core/http'
import { whenOutdated } from '@/core/renewal'

/** The managers' board of a city, or of the province. Its requests begin with this name. */
export type Board = 'dishi' | 'province'

type Counters = Record<string, string | number | undefined>
const problemCounters = {
  dangerCount: '总数',
  follow: '跟踪',
  dangerTodayCount: '今日新增',
  dangerTodayFinishCount: '今日完成',
}
interface Group {
  title: string
  request: string
  params?: { type: string }
  /** What is shown of the answer: its members and their labels. */
  counters: Record<string, string>
  /** The member with the rate, which is shown as a bar too. */
  rate?: string
}
export const groups: Group[] = [
  {
    title: '人员在岗',
    request: 'personStatistics',
    counters: { pOnlineCount: '在线', pCount: '总人数' },
    rate: 'pRate',
  },
  {
    title: '杆塔到位',
    request: 'towerStatistics',
    counters: { towerArvCount: '已到位', towerCount: '总基数' },
    rate: 'towerRate',
  },
  {
    title: '线路到位',
    request: 'lineStatistics',
    counters: { lineArvCount: '已到位', lineCount: '总条数' },
    rate: 'lineRate',
  },
  {
    title: '检测合格',
    request: 'jianceStatistics',
    counters: { jianceQualCount: '已合格', jianceCount: '总检测' },
    rate: 'jianRate',
  },
  { title: '隐患', request: 'dangerStatistics', params: { type: '1' }, counters: problemCounters },
  { title: '缺陷', request: 'dangerStatistics', params: { type: '2' }, counters: problemCounters },
]

export function boardCtrl(board: Board) {
  const rows = reactive(groups.map(group => ({ group, counters: undefined as Counters | undefined, failed: false })))
  const pulled = ref(false)

  async function load(row: (typeof rows)[number]) {
    const { request, params } = row.group
    row.failed = false
    try {
      const answer = await httpBare<Counters>({ method: 'post', url: `/${board}/${request}`, params })
      // the server has no count of its own for "跟踪": all problems are followed
      row.counters = { ...answer, follow: answer.dangerCount }
    } catch (failure) {
      row.failed = true
      throw failure
    }
  }
  /** Each group has a request of its own. When one fails, its group keeps the counters that it showed. */
  async function loadData() {
    await Promise.allSettled(rows.map(load))
    pulled.value = false
  }
  void loadData()
  whenOutdated(loadData)
  return { rows, pulled, loadData }
}
