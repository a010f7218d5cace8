import { confirm } from '@/core/feedback'
import { back, formBelow, goHome } from '@/core/screens'

/**
 * The server refuses the record that a form was opened for: the user reads why, and is taken home. Where another form
 * lies below, only this one closes.
 */
export async function leaveRefused(reason?: string) {
  await confirm('提示信息', reason || '未获取到台账')
  if (formBelow()) back()
  else goHome()
}
