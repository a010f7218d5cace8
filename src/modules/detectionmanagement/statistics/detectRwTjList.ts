import { kindOf } from '@/domain/detection/kinds'
import { lastPeriod, periodConditions } from '@/domain/statistics/period'
import { nameOfTower } from '@/domain/towers/records'
import { spokenTime } from '@/kit/dates/format'
import { listFilter } from '@/kit/filter/listFilter'
import { counted, listScreen } from '@/kit/list'
import type { TaskRecord } from '../tasks/requests'
import type { AssumedTask } from './assumed'
import { scopeConditions } from './conditions'
import { type Station, statisticsPage } from './requests'

/** The conditions that the list begins with: a line, a station or a kind of detection, and its name. */
export interface TaskListParams {
  rwTjLineId?: string
  rwTjDeptId?: string
  rwTjKpiId?: string
  presetName?: string
  rwTjStatus?: '0' | '1'
  /** The station whose statistics have opened the list. It replaces `rwTjDeptId`. */
  yjzRwItem?: Station
}
const progress = [
  { value: '0', label: '进行中' },
  { value: '1', label: '已完成' },
]

function startOf({ rwTjLineId, rwTjDeptId, rwTjKpiId, rwTjStatus, presetName, yjzRwItem }: TaskListParams) {
  const named = (key: string, id?: string, name = '') => (id ? { [key]: id, [`${key}Label`]: name } : {})
  return {
    ...named('lineId', rwTjLineId, presetName),
    ...named('deptId', rwTjDeptId, presetName),
    ...named('deptId', yjzRwItem?.deptId, yjzRwItem?.deptName),
    ...named('kpiId', rwTjKpiId, presetName),
    ...named('status', rwTjStatus),
    beginCreateDate: lastPeriod().begin,
    endCreateDate: lastPeriod().end,
  }
}

/** The tasks behind a figure of the statistics. */
export const detectRwTjListCtrl = (params: TaskListParams = {}) =>
  listScreen<TaskRecord & AssumedTask>({
    title: '检测任务',
    empty: '暂无检测任务',
    filter: listFilter(
      [
        ...scopeConditions('deptId'),
        { key: 'status', label: '任务状态', items: progress },
        ...periodConditions('beginCreateDate', 'endCreateDate'),
      ],
      { start: startOf(params), resetSearches: true },
    ),
    pages: ({ pageNo, conditions }) =>
      statisticsPage(pageNo, {
        method: 'post',
        url: '/olvuXjKpiTask/listForTj',
        params: conditions,
        timeout: 15_000,
        success: '0',
        paging: counted(8),
      }),
    row: task => ({
      title: nameOfTower(task),
      // not by `status`, which may be the result of the detection and not the progress of the task
      ...(task.detectionId ? { right: '已检测', tone: 'good' } : { right: '未检测' }),
      lines: [
        kindOf(task.kpiId)?.name ?? task.taskName,
        task.executiverName && `执行人：${task.executiverName}`,
        task.dispatcheDateStr && `截止日期：${spokenTime(task.dispatcheDateStr)}`,
      ],
    }),
  })
