import { alert, notice } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { dictItems } from '@/kit/form/dictionaries'
import { towersFrom } from '../lines'
import { dispatchForm, type Task } from './dispatchForm'

/** What some warnings say of the task that answers them. */
export type HandedTask = Partial<Omit<Task, 'executiverId' | 'executiverName' | 'taskName'>>

async function saveTask({ taskName: _, ...task }: Task) {
  const json = { ...task, periodCode: task.kpiId }
  const saved = ok(await http({ method: 'post', url: '/olvuDetectionWarn/saveTask', json }), '1')
  void (saved ? notice('保存成功！', 800) : alert('保存失败，请重新提交！', ''))
  return saved
}

/** Gives out the detections that warnings have called for. */
export const xdDetectionTaskCtrl = ({ jcTaskItme }: { item?: null; jcTaskItme: HandedTask }) =>
  dispatchForm(
    {
      title: '检测任务下达',
      kpis: () => dictItems('JCGL_PERIOD'),
      several: true,
      towers: towersFrom('/olvuDetectionJcky/getTowersByLineId'),
      texts: [],
      save: saveTask,
    },
    jcTaskItme,
  )
