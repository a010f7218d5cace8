import { confirm } from '@/core/feedback'

/**
 * For a list that is closed with new ticks: asks whether the user gives them up. Where he keeps them the list stays
 * open. It does not confirm them: with a list of approvers that would submit the application.
 */
export const givesUpTicks = () =>
  // a gesture that presses the back key twice answers the question too, with its `cancel`
  confirm('提示', '勾选还没有确定，要放弃吗？', { ok: '放弃', cancel: '保留', grave: true })
