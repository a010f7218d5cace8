import { context } from '@/core/context'
import { alert } from '@/core/feedback'
import type { Kind } from './kinds'
import type { ControlRecord } from './requests'

/** Whether the user leads the group of a record. */
export const leadsGroup = ({ savedText }: Kind, { editFlag, rwd }: ControlRecord) =>
  // of a lightning protection record, which alone has no `savedText`, `editFlag` says whether it may still be changed
  savedText ? editFlag === true : rwd?.groupLeder === context.user.id

export const notTheLeader = () => void alert('提示', '此处应由小组负责人操作,请致电联系!')
