import { computed, reactive } from 'vue'
import { notice } from '@/core/feedback'
import type { StateName } from '@/core/screens'
import type { DangerRecord } from './dangerRecord'

interface Options {
  /** The records that can be marked, as the list shows them: all of them or, at times, none. */
  rows: () => readonly DangerRecord[]
  /** Only records in the same workflow step can be marked together: tells a record's step. */
  together?: (row: DangerRecord) => string | undefined
  /** All can be marked at once only where this holds. */
  mayMarkAll?: () => boolean
}
/** The records of a list that the user marks for one decision. `BatchBar.vue` draws what is marked. */
export function rowMarks({ rows, together, mayMarkAll = () => true }: Options) {
  const marked = reactive(new Set<string>())
  const chosen = computed(() => rows().filter(row => marked.has(row.id)))
  const all = computed(() => chosen.value.length > 0 && chosen.value.length === rows().length)
  return reactive({
    has: (row: DangerRecord) => marked.has(row.id),
    /** There is something to mark. */
    offered: computed(() => rows().length > 0),
    count: computed(() => chosen.value.length),
    all,
    /** The step that all marked records are in. */
    step: computed(() => chosen.value[0] && together?.(chosen.value[0])),
    tabButton(row: DangerRecord) {
      const [first] = chosen.value
      if (first && together && together(first) !== together(row)) return void notice('请先选择同一状态的数据...')
      if (!marked.delete(row.id)) marked.add(row.id)
    },
    selectAll() {
      if (!mayMarkAll()) return void notice('请先搜索同一状态的数据...')
      const some = all.value ? [] : rows().map(row => row.id)
      marked.clear()
      for (const id of some) marked.add(id)
    },
    clear: () => marked.clear(),
    /** The marked records as batch requests take them: in the order of the list, a comma behind each id. */
    ids() {
      const ids = chosen.value.map(row => `${row.id},`).join('')
      if (!ids) void notice('请选择所需审核的记录...')
      return ids
    },
  })
}
export type RowMarks = ReturnType<typeof rowMarks>

/** The screens that decide several records at once. */
export type BatchState = 'batchShenhe' | 'batchShenheUpgrades'
/** What the screen that decides all marked records is opened with. */
export interface BatchParams {
  /** The ids of the records, a comma behind each. */
  item: string
  /** 1 reviews what has been repaired, else what was reported. */
  type: 1 | 2 | '1' | '2'
  /** The list to return to. */
  page: StateName
}
