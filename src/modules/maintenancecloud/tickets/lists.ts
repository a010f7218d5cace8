import { context } from '@/core/context'
import { goto, onShown } from '@/core/screens'
import type { RowLook } from '@/kit/list'
import type { Shown } from '../assumed'
import { sheetCode } from '../groupTasks'
import { paperList } from '../paperList'
import type { AuditKind } from './auditKind'
import type { GroupTask, Ticket } from './requests'
import { sheetKind } from './sheetKind'
import { jxTypeOf, kinds, ticketKind } from './ticketKinds'

function stateOf<P>({ steps, endedStatus, statusOf }: AuditKind<P>, paper: P): Pick<RowLook, 'right' | 'tone'> {
  const status = String(statusOf(paper))
  if (status === endedStatus) return { right: '已完成', tone: 'good' }
  const waitsFor = status === '0' ? '提交' : steps.find(step => step.status === status)?.name
  return { right: waitsFor && `待${waitsFor}`, tone: 'warn' }
}
function look<P extends Shown>(kind: AuditKind<P>, paper: P, number: string, kindOrTeam?: string): RowLook {
  const work = [paper.lineName, paper.workContent].filter(Boolean).join(' ')
  return {
    title: work || number,
    ...stateOf(kind, paper),
    lines: [
      !!paper.workLeaderName && `工作负责人：${paper.workLeaderName}`,
      [kindOrTeam, !!work && number].filter(Boolean).join(' · '),
    ],
  }
}

export const wospListsCtrl = ({ title }: { title: string }) =>
  paperList<Ticket>({
    title,
    list: 'oneTicketList',
    counts: 'oneTicketStatus',
    tab: 'appStatus',
    kept: 'appStatus',
    row: ticket => look(ticketKind(jxTypeOf(ticket)), ticket, ticket.ticketCode, kinds[jxTypeOf(ticket)].name),
    open: item => goto(kinds[jxTypeOf(item)].state, { item }),
    actions: (item, tab) => [
      // on the other tabs it waits for somebody else
      tab === '1' &&
        String(item.ticketStatus) === '1' && { label: '签发', look: 'main', run: () => goto('gzpqf', { item }) },
    ],
  })

export function jxGroupTaskListCtrl() {
  // a ticket that is opened after this list begins with the usual permit mode, not with that of the last ticket
  function forget() {
    context.permitMode = undefined
  }
  forget()
  onShown(forget)
  return paperList<GroupTask>({
    title: '工作任务单',
    list: 'groupTaskList',
    counts: 'groupTaskStatus',
    tab: 'appStatus',
    kept: 'groupAppStatus',
    row: sheet => look(sheetKind, sheet, sheetCode(sheet), sheet.taskTeamName),
    open: item => goto('groupTaskSh', { item }),
  })
}
