/*
 * Holds sample work tickets and the group task sheets under them, and moves both through their
 * signing steps. A sheet belongs to a ticket by ticketCode. A signing post names the status it saw
 * and is merged with the stored paper, and a table of steps gives the next status or nothing,
 * which is a refusal. The paper changes only after that, except for the members' signatures, which
 * are filed while the step is being decided. A ticket cannot leave status 4 until its sheets have
 * reached 5.
 */
import type { GroupTask, MemberRow, Ticket } from '@/modules/maintenancecloud/tickets/requests'
import { type Answers, type Handler, page } from '../answers'
import { addMenus } from '../menus'
import { part, teams, type World } from '../world'

addMenus(
  '检修票卡',
  1000,
  ['检修工作票', 'wospLists'],
  ['小组任务单', 'groupTaskList'],
  ['到岗到位监督卡', 'dgDwJdkList'],
  ['工作票变更记录', 'ticketChangeList'],
)
addMenus(
  '检修管理',
  1000,
  ['检修工作票', 'wospLists'],
  ['到岗到位监督卡', 'dgDwJdkList'],
  ['工作票变更记录', 'ticketChangeList'],
)

/** The cloud knows people by ids of its own. */
export const cloudId = (userId = '') => userId.replace(/^u-/, 'cg-')
export const done = (DTS?: unknown) => ({ RT_F: '0', DTS })
/**
 * RT_F separates the two outcomes, '0' for success and '1' by default for a refusal, whose reason
 * takes the place of the data in DTS.
 */
export const refused = (DTS: string, RT_F = '1') => ({ RT_F, DTS })
/** Answers by the last part of their paths. */
export const overhaul = (handlers: Record<string, Handler>): Answers =>
  Object.fromEntries(Object.entries(handlers).map(([name, one]) => [`POST /overhaul/api/overhaul/${name}`, one]))

/**
 * The markup is percent-encoded because a bare #, as in #000, would start a fragment and cut the
 * data URL short.
 */
export const sampleSignature = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 120 56"><path d="M10 40c14-2 18-30 26-30s-4 34 6 34 10-20 18-20 2 16 12 16 12-14 38-10" fill="none" stroke="#000" stroke-width="3"/></svg>',
)}`
const today = () => new Date().toLocaleDateString('sv')
const crew = ['u-zhouqiang', 'u-malin']
/**
 * owner names the key that points back to the paper, so tickets and sheets share this builder. Row
 * ids join paper and user, and membersSign later finds the rows by them.
 */
const crewOf = (world: World, id: string, signed: boolean, owner: 'oneTicketId' | 'groupTaskId'): MemberRow[] =>
  crew.map(userId => ({
    id: `${id}-${userId}`,
    [owner]: id,
    userName: world.person(userId)!.empName,
    ...(signed && { sign64Url: sampleSignature, signDateStr: `${today()} 07:50:00` }),
  }))
const work = (workContent: string) => ({
  lineName: '220kV泉东线',
  workContent,
  workLeader: 'cg-wujun',
  workLeaderName: '吴军',
  startTime: `${today()} 08:00`,
  endTime: `${today()} 18:00`,
})

/**
 * Status 21 lies between 2 and 3, so statuses are compared by their place in this list; as a
 * number, 21 would come after 6.
 */
const ticketOrder = ['0', '1', '2', '21', '3', '4', '5', '6']
const past = (order: string[], status: string, step: string) => order.indexOf(status) > order.indexOf(step)
export const tickets = part(world =>
  [
    ['1', '1', '005-008号更换绝缘子'],
    ['3', '2', '012号补装塔材螺栓'],
    ['2', '3', '020号带电消除导线异物'],
    ['1', '4', '001-004号更换防振锤'],
    ['1', '6', '030号更换地线金具'],
  ].map(([jxType, ticketStatus, content], at): Ticket => {
    const id = `ticket-${at + 1}`
    // A signature exists once its step is strictly behind the ticket. ticket-4 at status 4 has
    // kpWorkLeaderSign, kpPermitUserSign and its crew's signatures, but its zjPermitUserSign is
    // null.
    const signedAt = (step: string) => (past(ticketOrder, ticketStatus, step) ? sampleSignature : null)
    return {
      id,
      jxType,
      ticketCode: `JX2026${String(at + 1).padStart(3, '0')}`,
      ticketStatus,
      ...work(content),
      permitUser: 'cg-hejing',
      permitUserName: '何静',
      proInfoId: 'project-1',
      kpWorkLeaderSign: signedAt('2'),
      kpPermitUserSign: signedAt('3'),
      zjPermitUserSign: signedAt('5'),
      teamUsersList: crewOf(world, id, !!signedAt('21'), 'oneTicketId'),
    }
  }),
)

const sheetOrder = ['1', '2', '21', '3', '4', '5']
/**
 * The first value of a row is an index into tickets, so reordering those moves sheets to other
 * tickets. sheet-2 and sheet-3 both belong to ticket-4 and differ by serialNumber.
 */
export const groupTasks = part(world =>
  [
    [0, '1', '1'],
    [3, '1', '2'],
    [3, '2', '4'],
    [4, '1', '5'],
  ].map(([ticket, serialNumber, status], at): GroupTask => {
    const [id, taskStatus] = [`sheet-${at + 1}`, String(status)]
    const { ticketCode, workContent = '' } = tickets(world)[Number(ticket)]
    const signedAt = (step: string) => (past(sheetOrder, taskStatus, step) ? sampleSignature : null)
    return {
      id,
      ticketCode,
      serialNumber: String(serialNumber),
      taskStatus,
      ...work(workContent),
      teamLeader: 'cg-zhouqiang',
      teamLeaderName: '周强',
      taskTeamName: `检修${serialNumber === '1' ? '一' : '二'}组`,
      companyId: 'c-jn',
      taskStation: teams.section.id,
      deptId: teams.repair.id,
      jxDeptName: teams.repair.name,
      qfWorkLeaderSign: signedAt('1'),
      teamLeaderSign: signedAt('2'),
      xkWorkLeaderSign: signedAt('3'),
      teamUsersList: crewOf(world, id, !!signedAt('21'), 'groupTaskId'),
    }
  }),
)
/** The sheets as the cards pick them. */
export const groupTaskChoices = (world: World) =>
  groupTasks(world).map(sheet => {
    const { id: groupTaskId, ticketCode, serialNumber, teamUsersList = [] } = sheet
    const { workLeader, workLeaderName, teamLeader, teamLeaderName, taskTeamName } = sheet
    const { lineName, deptId, jxDeptName, startTime, endTime } = sheet
    // Type and project are held by the ticket only. The lookup relies on a sheet's ticketCode
    // being copied from an existing ticket.
    const { jxType, proInfoId } = tickets(world).find(ticket => ticket.ticketCode === ticketCode)!
    const people = { workLeader, workLeaderName, teamLeader, teamLeaderName, taskTeamName, deptId, jxDeptName }
    const members = {
      taskMembers: teamUsersList.map(one => one.userName).join(','),
      taskMembersNum: teamUsersList.length,
    }
    const where = { lineId: 'l-qd', lineName, startTime, endTime, riskLevel: '3', riskLevelName: '三级' }
    return { groupTaskId, ticketCode, serialNumber, jxType, proInfoId, ...people, ...members, ...where }
  })

/** The rows and counts of a list: "1" what waits for the user, "2" what waits for others, "3" what is finished. */
export function tabbed<R>(all: (world: World) => R[], waitsFor: (row: R) => (string | undefined)[] | undefined) {
  function on(tab: string, userId: string, world: World) {
    // No list of people means that nobody is awaited, hence tab 3. The lists hold cloud ids, so
    // the user's id is converted here, while world.person below takes it unconverted.
    function tabOf(whom?: (string | undefined)[]) {
      if (!whom) return '3'
      return whom.includes(cloudId(userId)) ? '1' : '2'
    }
    return world.person(userId) ? all(world).filter(row => tabOf(waitsFor(row)) === tab) : []
  }
  return {
    rows: (tab: string, { kvdUserId, pageNum, pageSize }: Record<string, string>, world: World) =>
      page(on(tab, kvdUserId, world), pageNum, pageSize).t.list,
    counts: (userId: string, world: World) =>
      Object.fromEntries(['1', '2', '3'].map(tab => [`num${tab}`, on(tab, userId, world).length])),
  }
}
const members = crew.map(cloudId)
const issuer = 'cg-sunhao'
/**
 * Status 6 has no entry, so a finished ticket yields undefined and lands on tab 3. ticket-2 at
 * status 2 is on tab 1 for its work leader and on tab 2 for other known users.
 */
const ticketTabs = tabbed(tickets, ({ ticketStatus, workLeader, permitUser }) => {
  const whose = { 1: [issuer], 2: [workLeader], 21: [workLeader, ...members], 3: [permitUser], 4: [workLeader] }
  return { ...whose, 5: [permitUser] }[ticketStatus]
})
const sheetTabs = tabbed(groupTasks, ({ taskStatus, workLeader, teamLeader }) => {
  return { 1: [workLeader], 2: [teamLeader], 21: members, 3: [workLeader], 4: [teamLeader] }[taskStatus]
})

/** Files the members' signatures; true when all have signed. */
function membersSign(paper: { teamUsersList?: MemberRow[] }, signed: MemberRow[] = []) {
  // Signatures go straight into the stored rows; one whose id matches no row is written to a
  // throwaway object.
  for (const { id, sign64Url, signDateStr } of signed)
    Object.assign(paper.teamUsersList?.find(row => row.id === id) ?? {}, { sign64Url, signDateStr })
  // An empty crew counts as signed, a missing one does not.
  return !!paper.teamUsersList?.every(row => row.sign64Url)
}
/**
 * Dropping empty values keeps a blank field in a post from wiping a signature already stored.
 */
const filled = (body: Record<string, unknown>) => Object.fromEntries(Object.entries(body).filter(([, value]) => value))
const openSheets = (world: World, { ticketCode }: Ticket) =>
  groupTasks(world).filter(sheet => sheet.ticketCode === ticketCode && sheet.taskStatus !== '5').length

/** By a paper's status, the status that a post takes it to; nothing while the post lacks what the step needs. */
type Steps = Record<string, () => string | false | null | undefined>
/**
 * teamUsersList is taken out of the body because merging it would replace the stored rows with the
 * posted ones.
 */
const saveOneTicketSign: Handler = (_params, world, { json: { teamUsersList, ...body } }) => {
  const ticket = tickets(world).find(one => one.id === body.id)
  // The post must name the current status, so one sent from an outdated screen is refused.
  if (!ticket || ticket.ticketStatus !== body.ticketStatus || !body.kvdUserId) return refused('工作票状态已变化')
  const { actualStartTimeStr: actualStartTime, actualEndTimeStr: actualEndTime } = body
  const next = { ...ticket, ...filled({ ...body, actualStartTime, actualEndTime }) }
  const accepted = () => {
    if (!next.kpWorkLeaderSign) return
    return membersSign(ticket, teamUsersList) ? '3' : '21'
  }
  // The steps are functions so that only the one for the current status runs; accepted files
  // signatures as it does.
  const steps: Steps = {
    2: accepted,
    21: accepted,
    3: () => next.kpPermitUserSign && '4',
    // ticket-4 starts with two sheets short of 5 and is refused until both get there, then goes to
    // 5. A ticket of type 3 skips that step and goes to 6.
    4: () => !openSheets(world, ticket) && (ticket.jxType === '3' ? '6' : '5'),
    5: () => next.zjPermitUserSign && '6',
  }
  const ticketStatus = steps[ticket.ticketStatus]?.()
  if (!ticketStatus) return refused('条件不满足')
  // next shares the ticket's teamUsersList array, so the signatures just filed survive this copy.
  // The new ticketStatus comes last to win over the old one in next.
  Object.assign(ticket, next, { ticketStatus })
  return done()
}
const saveGroupTaskSign: Handler = (_params, world, { json: { teamUsersList, ticketCode, ...body } }) => {
  const sheet = groupTasks(world).find(task => task.id === body.id)
  // The post joins code and serial number, as in JX2026004-1 for sheet-2. It is kept out of body
  // so that the joined form does not replace the stored ticketCode.
  if (!sheet || sheet.taskStatus !== body.taskStatus || ticketCode !== `${sheet.ticketCode}-${sheet.serialNumber}`)
    return refused('任务单状态已变化')
  const next = { ...sheet, ...filled(body) }
  const taken = () => {
    if (!next.teamLeaderSign) return
    return membersSign(sheet, teamUsersList) ? '3' : '21'
  }
  // Statuses 3 and 4 move on with no further condition, while the earlier ones wait for
  // signatures.
  const steps: Steps = { 1: () => next.qfWorkLeaderSign && '2', 2: taken, 21: taken, 3: () => '4', 4: () => '5' }
  const taskStatus = steps[sheet.taskStatus]?.()
  if (!taskStatus) return refused('条件不满足')
  Object.assign(sheet, next, { taskStatus })
  return done()
}
const detail =
  (all: (world: World) => { id: string }[]): Handler =>
  ({ id }, world) => {
    const paper = all(world).find(one => one.id === id)
    return paper ? done(paper) : refused('记录不存在')
  }

export const cloudAnswers = overhaul({
  oneTicketStatus: ({ kvdUserId }, world) => ({ status: '0', t: ticketTabs.counts(kvdUserId, world) }),
  oneTicketList: (params, world) => ({
    status: '0',
    t: ticketTabs.rows(params.appStatus, params, world),
    userId: cloudId(params.kvdUserId),
  }),
  oneTicketDetail: detail(tickets),
  saveSignaturePicApp(_params, world, { json: { ticketId, userId, base64Str } }) {
    const ticket = tickets(world).find(one => one.id === ticketId && one.ticketStatus === '1')
    // Only a ticket at status 1 can be issued, and only by the issuer, whose userId is compared as
    // a cloud id.
    if (!ticket || userId !== issuer || !base64Str?.startsWith('data:image/png;base64,')) return refused('签发失败')
    Object.assign(ticket, { ticketStatus: '2', issuerSign: base64Str })
    return done()
  },
  checkOneTicketFinish({ id }, world) {
    const ticket = tickets(world).find(one => one.id === id)
    const open = ticket ? openSheets(world, ticket) : 0
    // The refusal carries the number of open sheets, 2张 for ticket-4 at the start; an unknown
    // ticket is refused with 0张.
    return ticket && !open ? done() : refused(`${open}张`)
  },
  saveOneTicketSign,

  groupTaskStatus: ({ kvdUserId }, world) => done(sheetTabs.counts(kvdUserId, world)),
  groupTaskList: (params, world) => ({
    ...done(sheetTabs.rows(params.appStatus, params, world)),
    userId: cloudId(params.kvdUserId),
  }),
  groupTaskDetail: detail(groupTasks),
  saveGroupTaskSign,
  dgwGroupTaskList({ serialNumber, lineName = '', pageNum, pageSize }, world) {
    const found = groupTaskChoices(world).filter(
      choice => (!serialNumber || choice.serialNumber === serialNumber) && choice.lineName?.includes(lineName),
    )
    return done(page(found, pageNum, pageSize).t.list)
  },
})
