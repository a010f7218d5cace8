import { dayText, getNowDate } from '@/core/dates'
import { choose } from '@/core/feedback'
import type { Params } from '@/core/http'
import { spokenSpan } from '@/kit/dates/format'
import { pickOne } from '@/kit/pick/pickRows'
import { cloudPage } from './cloud'

/** A group's sheet as the cards pick it. */
export interface GroupTaskChoice {
  groupTaskId: string
  ticketCode: string
  serialNumber?: string
  jxType?: string
  riskLevel?: string
  riskLevelName?: string
  workLeader?: string
  workLeaderName?: string
  teamLeader?: string
  teamLeaderName?: string
  taskTeamName?: string
  /** The members' names. */
  taskMembers?: string
  taskMembersNum?: number | string
  lineId?: string
  lineName?: string
  deptId?: string
  jxDeptName?: string
  startTime?: string
  endTime?: string
  proInfoId?: string
}
export const sheetCode = ({ ticketCode, serialNumber }: { ticketCode?: string; serialNumber?: string }) =>
  [ticketCode, serialNumber].filter(Boolean).join('-')

/** Lets the user choose the sheet that a card belongs to; `params` returns what the request sends for his search. */
export const pickGroupTask = (params: (search: string) => Params, placeholder?: string) =>
  pickOne<GroupTaskChoice>({
    title: '选择工作任务',
    placeholder,
    withoutSearch: !placeholder,
    pages: (pageNum, search) => cloudPage('dgwGroupTaskList', { ...params(search), pageNum, pageSize: 20 }),
    label: sheetCode,
    // a team works on one line for weeks: its jobs differ in their times
    note: ({ lineName, taskTeamName, startTime, endTime }) =>
      [lineName, taskTeamName, spokenSpan(startTime, endTime)].filter(Boolean).join(' · '),
    idOf: task => task.groupTaskId,
  })

/**
 * Where work goes on for days, the form of a new card may come back with the one that was begun at this time, and the user
 * chooses the task of today's: he says whether the card begins anew. Nothing when he goes back.
 */
export async function beginsAnew(begunAt?: string) {
  const day = dayText(begunAt)
  if (!day || day === getNowDate()) return false
  const choices = [{ text: '另写今天的卡，重新签名' }, { text: '继续填写这张卡' }]
  const chosen = await choose(
    `表单中是${day}填写的卡。如未确认提交成功，请先返回保存，再另写今天的卡。`,
    choices,
    '返回填写',
  )
  return chosen === undefined ? undefined : chosen === 0
}
