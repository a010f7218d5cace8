import { reactive, ref } from 'vue'
import { httpBare } from '@/core/http'

/** The managers' boards: the city's and the province's differ only in whom they ask. */
export type Board = 'dishi' | 'province'

type Counters = Record<string, string | number | undefined>
const problems = {
  dangerCount: '总数',
  follow: '跟踪',
  dangerTodayCount: '今日新增',
  dangerTodayFinishCount: '今日完成',
}
interface Group {
  title: string
  request: string
  params?: { type: string }
  /** Counters by the field of the answer. */
  counters: Record<string, string>
  /** The field that holds the share, shown as a bar too. */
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
  { title: '隐患', request: 'dangerStatistics', params: { type: '1' }, counters: problems },
  { title: '缺陷', request: 'dangerStatistics', params: { type: '2' }, counters: problems },
]

export function boardCtrl(board: Board) {
  const rows = reactive(groups.map(group => ({ group, counters: undefined as Counters | undefined, failed: false })))
  const pulled = ref(false)

  async function load(row: (typeof rows)[number]) {
    const { request, params } = row.group
    row.failed = false
    try {
      const answer = await httpBare<Counters>({ method: 'post', url: `/${board}/${request}`, params })
      // all that are open are followed
      row.counters = { ...answer, follow: answer.dangerCount }
    } catch (failure) {
      row.failed = true
      throw failure
    }
  }
  /** Six requests side by side, each for its own group; a failed one leaves what its group showed. */
  async function loadData() {
    await Promise.allSettled(rows.map(load))
    pulled.value = false
  }
  void loadData()
  return { rows, pulled, loadData }
}
