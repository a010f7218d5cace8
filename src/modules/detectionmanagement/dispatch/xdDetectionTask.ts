import { alert } from '@/core/feedback'
import { store } from '@/core/refusals'
import { dictItems } from '@/kit/form'
import { towersFrom } from '../lines'
import { dispatchForm, type Task } from './dispatchForm'

/** What is known of a task from the warnings that it is dispatched for. */
export type TaskForWarnings = Partial<Omit<Task, 'executiverId' | 'executiverName' | 'taskName'>>

function saveTask({ taskName: _, ...task }: Task) {
  const json = { ...task, periodCode: task.kpiId }
  const what = { method: 'post', url: '/olvuDetectionWarn/saveTask', json, timeout: 60_000, success: '1' } as const
  return store(what, (_, reason) => alert('保存失败，请重新提交！', reason))
}

interface Opening {
  item?: null
  jcTaskItme: TaskForWarnings
  /** Whether nobody has given out or ignored what the task has: if not, the user has been told. */
  isStillDue?(task: Task): Promise<boolean>
}
/** Dispatches the detections that some warnings call for. */
export const xdDetectionTaskCtrl = ({ jcTaskItme, isStillDue }: Opening) =>
  dispatchForm(
    {
      title: '检测任务下达',
      kpis: () => dictItems('JCGL_PERIOD'),
      several: true,
      towers: towersFrom('/olvuDetectionJcky/getTowersByLineId'),
      texts: [],
      prepare: isStillDue,
      send: saveTask,
      doneText: '保存成功！',
    },
    jcTaskItme,
  )
