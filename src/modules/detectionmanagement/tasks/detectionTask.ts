import { goto } from '@/core/screens'
import { remindsOfFailed } from '@/domain/detection/failedLeft'
import { kindOf } from '@/domain/detection/kinds'
import { newCrossingRecord } from '@/domain/detection/newCrossingRecord'
import type { TaskRecord } from './requests'
import { type Tab, taskList } from './taskList'

const taskGoToJc = (task: TaskRecord) => kindOf(task.kpiId)?.open(task.detectionId!)

/** Begins the detection at the task's tower. Nothing is asked of the server: without signal the form opens all the same. */
function addKpiRecord(task: TaskRecord) {
  if (task.kpiId === 'JKJC') return newCrossingRecord(task)
  const { voltageGrade, lineId, lineName, towerId, towerNo } = task
  return kindOf(task.kpiId)?.start({ voltageGrade, lineId, lineName, towerId, towerNo })
}

/** The user's detection tasks. His KPI tasks, which the server lists among them, are of no kind of detection. */
export function detectionTaskCtrl({ detectionTaskType }: { detectionTaskType?: Tab }) {
  remindsOfFailed()
  return taskList({
    title: '检测任务',
    first: detectionTaskType,
    actions: (task, tab) => [
      !!task.detectionId && { label: '查看记录', run: () => taskGoToJc(task) },
      tab === '0' && { label: '去检测', look: 'main', run: () => addKpiRecord(task) },
    ],
    other: { title: '巡检任务', has: task => !kindOf(task.kpiId), open: () => goto('myDetection') },
  })
}
