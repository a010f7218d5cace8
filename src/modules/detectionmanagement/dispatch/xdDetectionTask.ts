import { alert, notice } from '@/core/feedback'
import { ok } from '@/core/http'
import { booking } from '@/kit/draft/booking'
import { dictItems } from '@/kit/form/dictionaries'
import { towersFrom } from '../lines'
import { dispatchForm, type Task } from './dispatchForm'

/** What some warnings say of the task that answers them. */
export type HandedTask = Partial<Omit<Task, 'executiverId' | 'executiverName' | 'taskName'>>

async function saveTask(book: ReturnType<typeof booking>, { taskName: _, ...task }: Task) {
  const json = { ...task, periodCode: task.kpiId }
  const answer = await book({ method: 'post', url: '/olvuDetectionWarn/saveTask', json })
  if (answer === undefined) return false
  const saved = ok(answer, '1')
  void (saved ? notice('保存成功！', 800) : alert('保存失败，请重新提交！', ''))
  return saved
}

/** Gives out the detections that warnings have called for. */
export function xdDetectionTaskCtrl({ jcTaskItme }: { item?: null; jcTaskItme: HandedTask }) {
  const book = booking('提交中！')
  return dispatchForm(
    {
      title: '检测任务下达',
      kpis: () => dictItems('JCGL_PERIOD'),
      several: true,
      towers: towersFrom('/olvuDetectionJcky/getTowersByLineId'),
      texts: [],
      save: task => saveTask(book, task),
    },
    jcTaskItme,
  )
}
