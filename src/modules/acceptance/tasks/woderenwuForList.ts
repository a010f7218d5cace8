/*
 * Lists the user's acceptance tasks and leads from each to its towers. A tap on the row and 去验收
 * pass the task as it is, while 结束验收 passes a copy that switches the tower screen to ending. Going
 * back leads home.
 */
import { goHome, gotoDetail } from '@/core/screens'
import { spokenTime } from '@/kit/dates/format'
import { listScreen } from '@/kit/list'
import { getMyRenWuData, type Task } from './requests'

const goToWoderenwuForTower = (task: Task) => gotoDetail('woderenwuForTower', task)
/**
 * The copy keeps the mark off the row, which can still be opened normally afterwards.
 */
const toEnd = (task: Task) => goToWoderenwuForTower({ ...task, ysStatus: '1' })

/** All acceptance tasks of the user's groups; the home shows those of today. */
export const woderenwuForListCtrl = () =>
  listScreen<Task>({
    title: '我的验收任务',
    search: { placeholder: '请输入杆塔号' },
    pages: ({ text }) => getMyRenWuData(text),
    // With a planName the group's name moves to the lines below; without one it is the title
    // itself. The date is cut to its first ten characters, so "2026-12-26 09:30:00" is spoken as a
    // day.
    row: ({ planName, lName, planType, acceptanceDate }) => ({
      title: planName ?? lName,
      right: String(planType) === '2' ? '复检' : '验收',
      lines: [planName && lName, spokenTime(acceptanceDate?.slice(0, 10))],
    }),
    open: goToWoderenwuForTower,
    actions: task => [
      { label: '结束验收', look: 'minor', run: () => toEnd(task) },
      { label: '去验收', look: 'main', run: () => goToWoderenwuForTower(task) },
    ],
    back: goHome,
  })
