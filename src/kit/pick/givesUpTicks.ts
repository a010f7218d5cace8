import { confirm } from '@/core/feedback'

/** For a list that is closed with new ticks: asks whether the user gives them up. False where he keeps them. */
export const givesUpTicks = () =>
  // a gesture that presses the back key twice answers the question too, with its `cancel`
  confirm('提示', '勾选还没有确定，要放弃吗？', { ok: '放弃', cancel: '保留', grave: true })
