import { computed, reactive, ref } from 'vue'
import { context } from '@/core/context'
import { alert, busy, choose, loading, notice, once, pick, toast } from '@/core/feedback'
import { ok } from '@/core/http'
import { asList } from '@/core/locals'
import { beforeLeaving, onShown } from '@/core/screens'
import { spokenTime } from '@/kit/dates/format'
import type { RowLook } from '@/kit/list/listTable'
import { pagedList } from '@/kit/list/pagedList'
import { type Category, type Hub, hubs, titleOf, type Waiting } from './categories'
import { decidePlans, decisionsOn, type PlanReview } from './planReviews'
import { getOrderAlarm } from './requests'

declare module '@/core/context' {
  interface Context {
    /** The category that the to-do hub shows. */
    shTypeIndex?: number
  }
}
/** Behind the last category: all are shown. */
const all = 8
export const unknown = '其他待办'
const notOnPhone = '手机端暂不能办理'

export interface HubParams {
  edition: keyof typeof hubs
}
export interface Section {
  /** None for a list whose name the client does not know. */
  category?: Category
  rows: Waiting[]
}

/** All that waits for the user's review or signature, in the city or in the province. */
export function hubCtrl({ edition }: HubParams) {
  const { load, categories }: Hub = hubs[edition]
  context.shTypeIndex ??= all
  const chosen = computed((): Category | undefined => categories[context.shTypeIndex ?? all])

  const alarmCategory = categories.find(({ list }) => list === 'alarmLists')
  const alarms = reactive({ rows: [] as Waiting[], failed: false })
  /** Alarms that have just arrived stand above whatever category is shown, until the user chooses one. */
  const alarmed = ref(false)
  async function loadAll() {
    // shown together: alarms that come later would push down what the user is about to tap
    const [record, latest] = await Promise.allSettled([load(), alarmCategory ? getOrderAlarm() : []])
    alarms.failed = latest.status === 'rejected'
    if (latest.status === 'fulfilled') {
      alarms.rows = latest.value as Waiting[]
      alarmed.value = alarms.rows.length > 0
    }
    if (record.status === 'rejected') throw record.reason
    return Object.entries(record.value.t ?? {})
      .filter(([, rows]) => Array.isArray(rows))
      .map(([name, rows]): Section => ({ category: categories.find(({ list }) => list === name), rows }))
  }
  const toDos = pagedList<Section>(loadAll)
  onShown(() => void toDos.refresh())

  const rowsOf = ({ list }: Pick<Category, 'list'>) =>
    list === 'alarmLists' ? alarms.rows : (toDos.rows.find(({ category }) => category?.list === list)?.rows ?? [])
  /** Most names of the record's lists are assumed: a list of another name may be any of those that are missing. */
  const missing = computed(() =>
    categories.filter(one => one !== alarmCategory && !toDos.rows.some(({ category }) => category?.list === one.list)),
  )
  const sections = computed(() => {
    const known = categories
      .filter(one => !chosen.value || one === chosen.value || (one === alarmCategory && alarmed.value))
      .map((category): Section => ({ category, rows: rowsOf(category) }))
    const mayBeOthers = !chosen.value || !!chosen.value.others || missing.value.includes(chosen.value)
    const others = mayBeOthers ? toDos.rows.filter(one => !one.category) : []
    return [...known, ...others].filter(({ rows }) => rows.length)
  })

  /** The categories that the row may be opened as; the city's plans always come under their own names. */
  const waysOf = (category: Category | undefined, row: Waiting) =>
    (category ? [category] : missing.value.filter(one => !one.batch)).filter(one => one.opens?.(row) ?? true)
  async function open(category: Category | undefined, row: Waiting) {
    if (category) return category.open(row)
    const without = categories.flatMap(({ others }) =>
      others ? { label: others, open: () => void alert(others, notOnPhone) } : [],
    )
    const way = await pick('这是哪一类待办？', [...waysOf(category, row), ...without], ({ label }) => label)
    way?.open(row)
  }

  function choseSelect(index: number) {
    context.shTypeIndex = index
    alarmed.value = false
  }
  async function toggleSelect() {
    const buttons = [...categories.map(({ label }) => ({ text: label })), { text: '全部' }]
    const index = await choose('待办任务', buttons)
    if (index !== undefined) choseSelect(index)
  }
  beforeLeaving(() => {
    context.shTypeIndex = all
    return true
  })

  /** The ticked rows as they are listed now: one that has been decided since is not sent again. */
  const ticked = (batch: PlanReview) =>
    asList(context[batch.ticked]).flatMap(({ id }) => rowsOf(batch).find(row => row.id === id) ?? [])
  const isTicked = (batch: PlanReview, row: Waiting) => ticked(batch).some(({ id }) => id === row.id)
  function checktXunshiTower(batch: PlanReview, row: Waiting) {
    const others = ticked(batch).filter(({ id }) => id !== row.id)
    context[batch.ticked] = isTicked(batch, row) ? others : [...others, row]
  }
  /** A decision got no answer: until the list has been loaded anew, nobody knows whether these plans still wait. */
  let inDoubt = false
  async function renewed() {
    await toDos.refresh()
    inDoubt = toDos.failed
    return !inDoubt
  }
  const reviewNext = once(async (batch: PlanReview, decision: string) => {
    if (inDoubt && !(await loading(renewed))) return
    const rows = ticked(batch)
    if (!rows.length) return void notice(batch.none)
    const answer = await busy('加载中...', Infinity, () => decidePlans(batch, rows, decision, true)).catch(() => {})
    if (answer === undefined) {
      toast('请求失败！', 'bottom')
      // it may have been decided all the same: what is not listed any more is not sent again
      inDoubt = true
      return void (await renewed())
    }
    context[batch.ticked] = []
    toast(answer.flag || (ok(answer, '0') ? '审核成功' : '审核失败'), 'bottom')
    if (ok(answer, '0')) await toDos.refresh()
  })

  return {
    categories,
    chosen,
    toDos,
    alarms,
    sections,
    choseSelect,
    toggleSelect,
    ticked,
    isTicked,
    checktXunshiTower,
    reviewNext,
    /** The first of the list says whether these plans are being reviewed or published. */
    decisions: (batch: PlanReview) => decisionsOn(batch, rowsOf(batch)[0]),
    /** What `Row.vue` takes. */
    look(category: Category | undefined, row: Waiting): RowLook & { onClick?: () => Promise<void> } {
      const opens = waysOf(category, row).length > 0
      return {
        title: titleOf(row) || category?.label || unknown,
        lines: [
          row.workContent,
          [row.createName, spokenTime(row.createDate)].filter(Boolean).join('  '),
          !opens && notOnPhone,
        ],
        onClick: opens ? () => open(category, row) : undefined,
        ...category?.look?.(row),
      }
    },
  }
}
