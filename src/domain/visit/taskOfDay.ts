import { showToastTop } from '@/core/feedback'
import { back, onNewDay } from '@/core/screens'

/**
 * Closes a page that was left open overnight before its check-in, while it `waits` for that: the check-in would count for
 * yesterday's task, and today's would stay undone.
 */
export const closeWithTask = (waits: () => boolean) =>
  onNewDay(() => {
    if (!waits()) return
    showToastTop('昨天的任务已结束，请从列表重新打开')
    back()
  })
