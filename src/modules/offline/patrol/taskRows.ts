/*
 * Joins today's tasks with the user's own visits, so that a list can show each task with its state
 * and open the right visit. Tasks are filtered by tower name first, and visits are then read for
 * the remaining ones only.
 */
import type { DictItem } from '@/core/dicts'
import { type DayTask, tasksOfToday } from '@/domain/local/plans'
import { groupsOf } from '@/domain/local/towerGroups'
import { myVisits, visits } from '@/domain/local/visits'
import { withDangers } from '@/domain/offlineVisit/listedTowers'

/**
 * The order decides: '-1' wins over supervision, and supervision wins over workType '4'.
 */
function taskKind({ workType, workContent }: Pick<DayTask, 'workType' | 'workContent'>) {
  if (workType === '-1') return '日常'
  if (workContent === '2') return '监察'
  return workType === '4' ? '特殊' : '周期'
}

/** The towers of today's tasks. A tower that was visited twice has two rows. */
export async function readTasks(text: string, workTypes: DictItem[], workContents: DictItem[]) {
  const tasks = (await tasksOfToday()).filter(task => !text || task.tower_name?.includes(text))
  const allVisits = await visits.all({ ...myVisits(), day_task_id: tasks.map(task => task.id) })
  const rows = tasks.map(async task => {
    const visitsOfTask = allVisits.filter(visit => visit.day_task_id === task.id)
    // `id` changes its meaning here, from the task to the tower; the task's own id lives on in
    // `workIdForDay`.
    const row = {
      ...task,
      id: task.tower_id ?? '',
      workIdForDay: task.id,
      opType: 1 as const,
      xunshiTypeStrs: taskKind(task),
      workTypeStr: workTypes.find(item => item.value === task.workType)?.label,
      workContentStr: workContents.find(item => item.value === task.workContent)?.label,
      ttshCount: (await groupsOf(task.tower_id ?? '')).length,
    }
    // `[undefined]` keeps an unvisited task in the list, as one row with opstatus '-1'.
    return (visitsOfTask.length ? visitsOfTask : [undefined]).map(visit => {
      const { opid, intime, sspflag, opstatus = '-1' } = visit ?? {}
      return { ...row, opid, intime, sspflag, opstatus }
    })
  })
  return withDangers((await Promise.all(rows)).flat(), row => row.id)
}
export type TaskRow = Awaited<ReturnType<typeof readTasks>>[number] & { distance: string }
