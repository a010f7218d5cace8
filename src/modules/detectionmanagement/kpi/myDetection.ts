import { goto } from '@/core/screens'
import { kindOf } from '@/domain/detection/kinds'
import type { TaskRecord } from '../tasks/requests'
import { taskList } from '../tasks/taskList'

const goToDetection = (item: TaskRecord) => goto('xunjianDetail', { item, code: item.kpiCode })
const addKpiRecord = (item: TaskRecord, tab: string) =>
  tab === '0' ? goto('toFinishMission', { item }) : goto('detectionTaskPerform', { item })

/** The user's KPI tasks. His detection tasks, which the server lists among them, have no KPI. */
export const myDetectionCtrl = () =>
  taskList({
    title: '巡检任务',
    actions: (task, tab) => [
      (tab === '1' || !!task.recordId) && { label: '查看记录', run: () => goToDetection(task) },
      { label: tab === '0' ? '执行' : '修改', look: 'main', run: () => addKpiRecord(task, tab) },
    ],
    other: {
      title: '检测任务',
      has: task => !task.kpiCode && !!kindOf(task.kpiId),
      open: tab => goto('detectionTask', { detectionTaskType: tab }),
    },
  })
