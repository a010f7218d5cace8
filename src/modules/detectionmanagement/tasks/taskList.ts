import { shallowRef } from 'vue'
import { kindOf } from '@/domain/detection/kinds'
import { resultTone } from '@/domain/detection/results'
import { nameOfTower } from '@/domain/towers/records'
import type { Items } from '@/kit/form'
import { type Action, listScreen } from '@/kit/list'
import { orNothing } from '@/kit/load'
import { deadlineOf, getDetectionList, kpis, resultOf, type TaskRecord } from './requests'

/** In progress, and finished. */
export type Tab = '0' | '1'
/** What differs between the two lists of a user's tasks: KPI inspections and detections. */
interface TaskListKind {
  title: string
  /** The tab that it opens on, where that is not "进行中". */
  first?: Tab
  /** The buttons of a task that belongs here; a tap on its row does what the first button does. */
  actions(task: TaskRecord, tab: string): (Action | false)[]
  /**
   * The other of the two lists. The server sends the tasks of both. Tasks that the other list `has` stand last in this
   * one, and a tap on them opens the other.
   */
  other: { title: string; has(task: TaskRecord): boolean; open(tab: Tab): void }
}

const items = [
  { code: '0', label: '进行中' },
  { code: '1', label: '已完成' },
]

/** The tasks of the user, a row for each tower. */
export function taskList({ title, first, actions, other }: TaskListKind) {
  const offered = (task: TaskRecord, tab: string) =>
    other.has(task) ? [] : actions(task, tab).filter(action => !!action)
  const named = shallowRef<Items>()
  const subjectOf = ({ kpiId }: TaskRecord) =>
    kindOf(kpiId)?.name ?? named.value?.find(({ value }) => String(value) === String(kpiId))?.label
  return listScreen<TaskRecord>({
    title,
    tabs: { items, first },
    async pages({ tab }) {
      // the tasks do not wait for the names of the inspections
      void orNothing(kpis()).then(known => (named.value = known ?? named.value))
      const page = await getDetectionList(tab)
      if ('refused' in page) return page
      page.rows.sort((a, b) => Number(other.has(a)) - Number(other.has(b)))
      return page
    },
    row: (task, tab) => ({
      // a tower may have several tasks
      title: [subjectOf(task), nameOfTower(task)].filter(Boolean).join(' · '),
      right: resultOf(task),
      tone: resultTone(resultOf(task)),
      lines: [
        task.taskName,
        tab === '0' && task.dispatcheDateStr && `期限：${deadlineOf(task)}`,
        task.remarks,
        other.has(task) && `请在“${other.title}”中处理`,
      ],
      opensNothing: !other.has(task) && !offered(task, tab).length,
    }),
    open: (task, tab) => (other.has(task) ? other.open(tab as Tab) : offered(task, tab)[0]?.run()),
    actions: offered,
  })
}
