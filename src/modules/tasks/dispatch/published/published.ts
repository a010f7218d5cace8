import { returnTo, stack } from '@/core/screens'
import { unlessLost } from '@/kit/load'
import { isSpecial, isSupervision, type PublishedTask, publishedOn } from '../requests'

export function kindOf(task: PublishedTask) {
  if (isSupervision(task)) return '监察任务'
  return isSpecial(task) ? '特殊任务' : '周期任务'
}
export const daysOf = ({ startDate, endDate }: PublishedTask) =>
  [...new Set([startDate, endDate])].filter(Boolean).join(' 至 ')

/**
 * What a revision changes and only the list tells; nothing where the list does not have the task. After a revision whose
 * answer got lost, the next would otherwise begin with the old day and text, and send them over the new ones.
 */
export async function listedNow({ id, listedOn }: PublishedTask) {
  const rows = listedOn && (await unlessLost(publishedOn(listedOn)))
  const row = Array.isArray(rows) && rows.find(task => task.id === id)
  if (!row) return
  const { weekname, status, startDate, endDate, remarks } = row
  return { weekname, status, startDate, endDate, remarks }
}

/** Back to the published tasks, which are a screen of their own and a tab of the dispatch home. */
export function backToPublished() {
  const below = stack.findLast(({ name }) => name === 'wodefabu' || name === 'renwuxiadaIndex')
  returnTo(below?.name === 'renwuxiadaIndex' ? 'renwuxiadaIndex' : 'wodefabu')
}
