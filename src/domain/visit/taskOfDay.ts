import { formatDay, getNowDate } from '@/core/dates'
import { showToastTop } from '@/core/feedback'
import { back, onResumed, onShown } from '@/core/screens'

/** Who is on his way to the tower at midnight still goes there for the task of the evening. */
const night = 6 * 3_600_000

/**
 * Closes a page that was left open overnight before its check-in, while it `waits` for that: the check-in would count for
 * yesterday's task, and today's would stay undone.
 */
export function closeWithTask(waits: () => boolean) {
  const opened = new Date()
  function look() {
    if (formatDay(opened) === getNowDate() || Date.now() - opened.getTime() < night || !waits()) return
    showToastTop('昨天的任务已结束，请从列表重新打开')
    back()
  }
  onResumed(look)
  onShown(look)
}
