import { listScreen } from '@/kit/list/listScreen'
import type { ListTable } from '@/kit/list/listTable'
import { getDetectionList, resultOf, type TaskRecord } from './requests'

/** In what the lists of an executor's tasks differ; the tabs are "0", in progress, and "1", finished. */
export interface TaskListKind extends Pick<ListTable<TaskRecord>, 'title' | 'actions'> {
  /** The tab that it opens on, when not the first. */
  first?: string
  /** One more line of a row. */
  note?: (task: TaskRecord) => string | undefined | false
}

const items = [
  { code: '0', label: '进行中' },
  { code: '1', label: '已完成' },
]

/** The tasks of the user, a row for each tower. Detections and KPI inspections come from the same request. */
export const taskList = ({ first, note, ...own }: TaskListKind) =>
  listScreen<TaskRecord>({
    ...own,
    tabs: { items, first },
    async pages({ tab }) {
      const page = await getDetectionList(tab)
      // what can only be done in the other list stands last
      const elsewhere = (task: TaskRecord) => Number(!own.actions?.(task, tab).length)
      if ('rows' in page) page.rows.sort((a, b) => elsewhere(a) - elsewhere(b))
      return page
    },
    row: task => ({
      title: task.towerName || [task.lineName, task.towerNo].join(' '),
      right: resultOf(task),
      tone: resultOf(task) === '合格' ? 'good' : 'bad',
      lines: [task.taskName, note?.(task)],
    }),
    renewsOnReturn: true,
  })
