import { returnTo, stack } from '@/core/screens'
import { isSpecial, isSupervision, type PublishedTask } from '../requests'

export const isStopped = (task: PublishedTask) => String(task.status) === '4'
export function kindOf(task: PublishedTask) {
  if (isSupervision(task)) return '监察任务'
  return isSpecial(task) ? '特殊任务' : '周期任务'
}
export const daysOf = ({ startDate, endDate }: PublishedTask) =>
  [...new Set([startDate, endDate])].filter(Boolean).join(' 至 ')

/** Back to the published tasks, which are a screen of their own and a tab of the dispatch home. */
export function backToPublished() {
  const below = stack.findLast(({ name }) => name === 'wodefabu' || name === 'renwuxiadaIndex')
  returnTo(below?.name === 'renwuxiadaIndex' ? 'renwuxiadaIndex' : 'wodefabu')
}
