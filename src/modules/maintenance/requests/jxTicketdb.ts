import { ref } from 'vue'
import { context } from '@/core/context'
import { getNowFormatDate } from '@/core/dates'
import { http, ok } from '@/core/http'
import { asList } from '@/core/locals'
import { spokenTime } from '@/kit/dates/format'
import { listScreen } from '@/kit/list'
import type { TodoWords } from '../assumed'
import { type Time, timeText } from '../sheet'

interface Todo extends TodoWords {
  taskStatus: string
  taskManager?: { id: string }
  participantIds?: string | string[]
  taskPlanFinishTime?: Time
  taskSponsor?: { photo?: string }
}

/** Whether it is overdue. One that is planned for a day, without a time, has until the end of that day. */
function yanqi({ taskPlanFinishTime }: Todo) {
  const planned = timeText(taskPlanFinishTime).replace(' 00:00:00', ' 23:59:59')
  return !!planned && getNowFormatDate() > planned
}
function partIn({ taskManager, participantIds = '' }: Todo) {
  const { id } = context.user
  if (taskManager?.id === id) return '我负责'
  return String(participantIds).split(',').includes(id) && '我参与'
}

/** The user's open maintenance tasks. They are dealt with elsewhere, so a row opens nothing. */
export function jxTicketdbCtrl() {
  const wddbCount = ref(0)
  let items: Todo[] = []
  const screen = listScreen<Todo>({
    title: 'Calvesta',
    async pages() {
      const params = { taskManager: context.user.id }
      const answer = await http<Todo[]>({ method: 'post', url: '/jxgl/getWddb', params, timeout: 5000 })
      // a refusal leaves what is shown
      if (ok(answer, '0')) items = asList(answer.t)
      wddbCount.value = ok(answer, '0') ? items.length : 0
      return items
    },
    row: item => ({
      title: item.taskName ?? '待办任务',
      right: yanqi(item) ? '已延期' : undefined,
      tone: 'bad',
      lines: [partIn(item), !!item.taskPlanFinishTime && `计划完成：${spokenTime(timeText(item.taskPlanFinishTime))}`],
    }),
  })
  return { screen, wddbCount }
}
