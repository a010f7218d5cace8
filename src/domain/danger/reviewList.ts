import { reactive, ref, shallowRef } from 'vue'
import { context } from '@/core/context'
import { busy, confirm } from '@/core/feedback'
import { http, ok, type Params } from '@/core/http'
import { goto, type StateName } from '@/core/screens'
import { type Condition, listFilter } from '@/kit/filter/listFilter'
import { renewOnReturn } from '@/kit/list/renewOnReturn'
import { type DangerRecord, kindName, taken } from './dangerRecord'
import { dangerRows } from './dangerRows'
import { decided } from './events'
import { reviewConditions } from './reviewConditions'
import { type BatchState, rowMarks } from './rowMarks'

/** How an edition of these lists asks its server, and what it opens. */
export interface ReviewEdition {
  rows: string
  /** The codes of the tabs: what waits for the user, all, and what is still open; and the name they travel by. */
  tabs: readonly [own: string, all: string, open: string]
  tab: string
  fixed?: () => Params
  /** Where the workflow's states are asked for, and the condition that names one. */
  states: (type: number) => readonly [url: string, params: Params]
  state: string
  /** Conditions of its own, and what a search always sends. */
  conditions?: readonly Condition[]
  searched?: Params
  /** Where the number of the first tab is asked for; without it the rows are counted. */
  count?: string
  /** Any records in one step can be marked together; else only after a search for that step. */
  marksFreely?: boolean
  /** The screen that decides the marked records. */
  batch: BatchState
  open: (row: DangerRecord, type: string) => void
}
export interface ReviewList {
  edition: ReviewEdition
  /** Hazards or defects. */
  type: 1 | 2
  bySeverity?: boolean
}

/** Records in these steps are not reviewed several at once: the owner handles them, or nobody does any more. */
const notTogether = ['', 'sbzrcl_simple', 'ybh']

/** Records for reviewers, on three tabs, with a search. `here` is the state that shows the list. */
export function reviewListCtrl({ edition: kind, type, bySeverity }: ReviewList, here: StateName) {
  const [own] = kind.tabs
  const tab = ref(own)
  const badges = reactive<Record<string, string>>({})
  /** What the filter has chosen; it stays in force from tab to tab. */
  const chosen = shallowRef<Params>({})
  const fixed = () => ({ dangerRecordType: type, dangerSources: type === 2 ? 2 : undefined, ...kind.fixed?.() })

  const filter = listFilter(
    reviewConditions({ states: kind.states(type), state: kind.state, bySeverity, more: kind.conditions }),
    { search, button: '查询' },
  )
  function search() {
    const { firstDateStr, endDateStr, ...rest } = filter.params()
    const dates = { firstDateStr: firstDateStr || undefined, endDateStr: endDateStr || undefined }
    chosen.value = { ...rest, ...dates, ...kind.searched }
    return show(tab.value)
  }

  const list = dangerRows(() => ({ url: kind.rows, params: { ...fixed(), ...chosen.value, [kind.tab]: tab.value } }), {
    goesOn: true,
    counted,
  })
  function counted(count: number) {
    if (!kind.count) badges[tab.value] = count ? String(count) : ''
    else if (tab.value === own) void getListCount(kind.count)
    else badges[tab.value] = String(count)
  }
  async function getListCount(url: string) {
    const params = { types: own, current: context.user.id, ...fixed() }
    const answer = await http<Record<string, string | number>>({ method: 'get', url, params, timeout: 15_000 })
    if (ok(answer, '1')) setOwn(Number(Object.values(answer.t ?? {}).at(-1)))
  }
  const setOwn = (count: number) => void (badges[own] = count > 0 ? String(count) : '')

  decided.on(id => {
    if (!list.rows.some(row => row.id === id)) return
    list.remove(row => row.id === id)
    setOwn(Number(badges[own] ?? 0) - 1)
  })

  function show(code: string) {
    tab.value = code
    marks.clear()
    // rows of another tab, or of an earlier search, must not stand under this one
    list.remove(() => true)
    return list.refresh()
  }

  // ---- several at once ----

  const stepOf = (row: DangerRecord) => String(row.taskDefinitionKey ?? row.task?.taskDefinitionKey ?? '')
  /** The user has searched for records of one step that can be decided together. */
  const oneStep = () => tab.value === own && !notTogether.includes(String(chosen.value[kind.state] ?? ''))
  const marks = rowMarks({
    rows: () => ((kind.marksFreely ? tab.value === own : oneStep()) ? list.rows : []),
    together: kind.marksFreely ? stepOf : undefined,
    mayMarkAll: oneStep,
  })
  const expectChange = renewOnReturn(list)

  async function batchShenhe() {
    const step = kind.marksFreely ? marks.step : chosen.value[kind.state]
    const item = marks.ids()
    if (!item) return
    if (kind.marksFreely) marks.clear()
    if (step === 'sbzrcl_simple') return handle(item)
    expectChange()
    goto(kind.batch, { item, type: step === 'fxbhsh_simple' ? 1 : 2, page: here })
  }
  /** What the owners have repaired needs no choices: one tap for all. */
  async function handle(ids: string) {
    if (!(await confirm('批量处理', '确定处理？'))) return
    const answer = await busy('正在处理，请稍后.....', 480_000, () =>
      http({ method: 'get', url: '/dangerUpgrades/updateBatchDangerRecord', params: { ids }, timeout: 480_000 }),
    )
    // also after a refusal: some of the records may have gone through
    taken(answer)
    await list.refresh()
  }

  const what = kindName(type)
  return {
    title: `${what}管理`,
    tabs: ['我的待办', `${what}查询`, '待处理'].map((label, at) => ({ label, code: kind.tabs[at] })),
    tab,
    badges,
    list,
    filter,
    marks,
    /** The bar for several at once has something to offer. */
    together: () => oneStep() || marks.count > 0,
    show,
    batchShenhe,
    gotoDetail: (row: DangerRecord) => kind.open(row, String(type)),
    goBackFirst: () => goto('index'),
  }
}
