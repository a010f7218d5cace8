import { confirm } from '@/core/feedback'

/** Asks whoever closes a list on ticks that he has just made whether he gives them up; else they are taken. */
export const givesUpTicks = () =>
  // a gesture that presses the back key twice answers the question too, with its `cancel`
  confirm('提示', '勾选还没有确定，要放弃吗？', { ok: '放弃', cancel: '保留', grave: true })
