import { computed, reactive, ref } from 'vue'
import { context } from '@/core/context'
import { alert, choose, pick } from '@/core/feedback'
import { ok } from '@/core/http'
import { refusalText } from '@/core/refusals'
import { whenOutdated } from '@/core/renewal'
import { beforeLeaving } from '@/core/screens'
import { spokenTime } from '@/kit/dates/format'
import { pagedList, type RowLook } from '@/kit/list'
import { batchReview } from './batchReview'
import { type Category, type Hub, hubs, titleOf, type Waiting } from './categories'
import { decisionsOn, type PlanReview } from './planReviews'
import { getOrderAlarm } from './requests'

declare module '@/core/context' {
  interface Context {
    /** The category that the to-do hub shows. */
    shTypeIndex?: number
  }
}
/** The place behind the last category: it stands for all of them. */
const allCategories = 8
/** What a list is called whose name the client does not know. */
export const otherToDos = '其他待办'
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
  context.shTypeIndex ??= allCategories
  const chosen = computed((): Category | undefined => categories[context.shTypeIndex ?? allCategories])

  const alarmCategory = categories.find(({ list }) => list === 'alarmLists')
  const alarms = reactive({ rows: [] as Waiting[], failed: false })
  /** Alarms that have just arrived stand above whatever category is shown, until the user chooses a category. */
  const alarmed = ref(false)
  let asksAlarms = !!alarmCategory
  async function loadAll() {
    // shown together: alarms that come later would push down what the user is about to tap
    const [record, latest] = await Promise.allSettled([load(), asksAlarms ? getOrderAlarm() : undefined])
    if (asksAlarms) alarms.failed = latest.status === 'rejected'
    if (latest.status === 'fulfilled' && latest.value) {
      alarms.rows = latest.value as Waiting[]
      alarmed.value = alarms.rows.length > 0
    }
    if (record.status === 'rejected') throw record.reason
    const answer = record.value
    const lists = Object.entries(answer.t ?? {}).filter(([, rows]) => Array.isArray(rows))
    // a busy server must not pass for one that has no to-dos
    if (!lists.length && !ok(answer, '1')) return { refused: refusalText(answer) }
    return lists.map(([name, rows]): Section => ({ category: categories.find(({ list }) => list === name), rows }))
  }
  const toDos = pagedList<Section>(loadAll)
  whenOutdated(() => toDos.refresh())

  const rowsOf = ({ list }: Pick<Category, 'list'>) =>
    list === 'alarmLists' ? alarms.rows : (toDos.rows.find(({ category }) => category?.list === list)?.rows ?? [])
  /**
   * The categories for which the answer has no list. The names of most lists are only assumed: a list of an unknown
   * name may belong to any of these categories.
   */
  const missing = computed(() =>
    categories.filter(wanted => {
      const isListed = toDos.rows.some(({ category }) => category?.list === wanted.list)
      return wanted !== alarmCategory && !isListed
    }),
  )
  const isShown = (category: Category) =>
    !chosen.value || category === chosen.value || (category === alarmCategory && alarmed.value)
  const sections = computed(() => {
    const known = categories.filter(isShown).map((category): Section => ({ category, rows: rowsOf(category) }))
    const showsUnknown = !chosen.value || !!chosen.value.others || missing.value.includes(chosen.value)
    const unknown = showsUnknown ? toDos.rows.filter(({ category }) => !category) : []
    return [...known, ...unknown].filter(({ rows }) => rows.length)
  })

  /**
   * The categories whose screens can open the row. For a list of an unknown name these are the `missing` ones, without
   * those whose plans are decided in batches: the names of their lists are known.
   */
  function waysOf(category: Category | undefined, row: Waiting) {
    const candidates = category ? [category] : missing.value.filter(({ batch }) => !batch)
    return candidates.filter(({ opens }) => opens?.(row) ?? true)
  }
  async function open(category: Category | undefined, row: Waiting) {
    if (category) return category.open(row)
    const withoutScreen = categories.flatMap(({ others }) =>
      others ? { label: others, open: () => void alert(others, notOnPhone) } : [],
    )
    const way = await pick('这是哪一类待办？', [...waysOf(category, row), ...withoutScreen], ({ label }) => label)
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
  const review = batchReview(rowsOf, async () => {
    // after a decision on plans the alarms stay as they are, and do not push the other plans down
    asksAlarms = false
    await toDos.refresh().finally(() => (asksAlarms = !!alarmCategory))
    return !toDos.failed
  })
  beforeLeaving(() => {
    context.shTypeIndex = allCategories
    return true // the screen may be left
  })

  return {
    categories,
    chosen,
    toDos,
    alarms,
    sections,
    choseSelect,
    toggleSelect,
    ...review,
    /** All ticked plans wait for the same step, a review or the publishing. If none is ticked, the first row counts. */
    decisions: (batch: PlanReview) => decisionsOn(batch, review.ticked(batch)[0] ?? rowsOf(batch)[0]),
    /** What `Row.vue` takes. */
    look(category: Category | undefined, row: Waiting): RowLook & { onClick?: () => Promise<void> } {
      const opens = waysOf(category, row).length > 0
      return {
        title: titleOf(row) || category?.label || otherToDos,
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
