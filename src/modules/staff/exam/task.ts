import { shallowRef } from 'vue'
import { context } from '@/core/context'
import { alert } from '@/core/feedback'
import { ok } from '@/core/http'
import { refusalOr } from '@/core/refusals'
import { loadOnce } from '@/kit/load/loadOnce'
import { examHttp, orAlert } from './requests'

const title = '本周任务'
interface WeekTask {
  taskName?: string
  content?: string
  startDate?: string
  endDate?: string
}

/** What the user is to practise this week. */
export function TaskCtrl() {
  const task = shallowRef<WeekTask>({})
  const state = loadOnce(async () => {
    const answer = await orAlert(title, () => examHttp<WeekTask>('get', 'benzhourenwu', { id: context.user.id }))
    if (ok(answer, '1')) task.value = answer.t ?? {}
    else void alert(title, refusalOr(answer))
    return ok(answer, '1')
  })
  return { title, state, task }
}
