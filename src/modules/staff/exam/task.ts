import { shallowRef } from 'vue'
import { context } from '@/core/context'
import { examHttp, loadShown, orAlert } from './requests'

const title = '本周任务'
interface WeekTask {
  taskName?: string
  content?: string
  startDate?: string
  endDate?: string
}

/** What the user is to practise this week. */
export function taskCtrl() {
  const task = shallowRef<WeekTask>({})
  const ask = () => examHttp<WeekTask>('get', 'benzhourenwu', { id: context.user.id })
  const state = loadShown(
    title,
    () => orAlert(title, ask),
    found => (task.value = found ?? {}),
  )
  return { title, state, task }
}
