import { goto } from '@/core/screens'
import { kindOf } from '@/domain/detection/kinds'
import type { TaskRecord } from '../tasks/requests'
import { taskList } from '../tasks/taskList'

const goToDetection = (item: TaskRecord) => goto('xunjianDetail', { item, code: item.kpiCode })
const addKpiRecord = (item: TaskRecord, tab: string) =>
  tab === '0' ? goto('toFinishMission', { item }) : goto('detectionTaskPerform', { item })
const isDetection = (task: TaskRecord) => !task.kpiCode && !!kindOf(task.kpiId)

/** The user's KPI tasks. The server lists his detections among them: they have no KPI, and so no form here. */
export const myDetectionCtrl = () =>
  taskList({
    title: '巡检任务',
    note: task => isDetection(task) && '请在“检测任务”中处理',
    actions(task, tab) {
      if (isDetection(task)) return []
      return [
        (tab === '1' || !!task.recordId) && { label: '查看记录', run: () => goToDetection(task) },
        { label: tab === '0' ? '执行' : '修改', look: 'main', run: () => addKpiRecord(task, tab) },
      ]
    },
  })
