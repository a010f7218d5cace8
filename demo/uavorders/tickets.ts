/*
 * Moves work tickets and job tickets through the nodes of their review and lists what waits for
 * whom. The flows table drives it: a ticket's workType and actTaskDefKey together give the login
 * whose turn it is. The lists, the details and the audits are built from the same helpers, each
 * given a string of the work types it may touch, such as "12". An approval needs a signature
 * uploaded beforehand, and each decision renews the task id, so clients must read the ticket again
 * before the next one.
 */
import type { Ticket } from '@/modules/uavorders/tickets/requests'
import { type Answers, type Handler, no, page, yes } from '../answers'
import { addMenus } from '../menus'
import { now } from '../patrol/patrol'
import { dict, part, type World } from '../world'
import { dayFromNow } from './orders'

addMenus(
  '无人机审核',
  910,
  ['待我审核', 'allWorkTicketList'],
  ['待审工作票', 'ticketList'],
  ['待审任务单', 'jobTicketList'],
)

/** The nodes of each `workType` in their order, and whose they are. */
const flows: Record<string, Record<string, string>> = {
  1: {
    sign: 'xuming',
    audit0: 'liuyang',
    audit: 'sunhao',
    permit: 'liuyang',
    persion: 'xuming',
    final: 'xuming',
    final2: 'sunhao',
  },
  2: { sign: 'xuming', edit: 'liuyang', persion: 'sunhao', final: 'xuming', final2: 'sunhao' },
  3: { audit0: 'sunhao', sign: 'xuming', permit: 'liuyang', persion: 'sunhao', final: 'chenfei', final2: 'xuming' },
}
interface KeptTicket extends Ticket {
  workType: string
  lineId: string
  /** The paths of the crew's signatures. */
  crew: string[]
}

/** On the first day one of each kind waits at each node. */
function firstDay(world: World, workType: string, node: string, place: number): KeptTicket {
  const line = world.lines[place % 3]
  // The nodes before this one count as approved. A ticket of workType 1 at audit, place 2, starts
  // with the entries of sign and audit0 and a code ending in 003.
  const passed = Object.entries(flows[workType]).slice(0, place)
  const code = `-${dayFromNow(0).slice(0, 4)}-00${place + 1}`
  return {
    id: `ticket-${workType}-${node}`,
    workType,
    actTaskDefKey: node,
    actTaskId: `task-${workType}-${node}`,
    procInsId: `process-${workType}-${node}`,
    ...(workType === '3' ? { jobCode: `RW${code}` } : { ticketCode: `${workType === '1' ? 'GP' : 'GD'}${code}` }),
    lineId: line.id,
    lineName: line.name,
    workContent: `${line.name}001-030号杆塔无人机巡检`,
    workLeaderName: '徐明',
    planStartDate: dayFromNow(0),
    planEndDate: dayFromNow(2),
    safetyMeasures: '1. 与带电体保持5米以上距离。\n2. 风力大于5级停止作业。\n3. 起降点设围栏，专人监护。',
    issueList: passed.map(([actTaskDefKey, login]) => ({
      actTaskDefKey,
      userName: world.person(`u-${login}`)!.empName,
      actComment: '同意',
      createDate: now(),
    })),
    crew: [],
  }
}
export const tickets = part(world =>
  Object.entries(flows).flatMap(([workType, flow]) =>
    Object.keys(flow).map((node, place) => firstDay(world, workType, node, place)),
  ),
)
/**
 * A finished ticket has an empty node, for which flows gives undefined. Without the test of login,
 * a request that sends none would match it.
 */
const waitsFor = (ticket: KeptTicket, login?: string) =>
  !!login && flows[ticket.workType][ticket.actTaskDefKey] === login
const asTicket = ({ crew: _, ...ticket }: KeptTicket) => ticket
/**
 * Each character of types is one workType, so a plain text search is enough. A type other than 1
 * gives an empty list.
 */
const waiting = (world: World, { type, currUser }: Record<string, string>, types: string) =>
  tickets(world)
    .filter(ticket => type === '1' && types.includes(ticket.workType) && waitsFor(ticket, currUser))
    .map(asTicket)
/**
 * A ticket outside the given types is treated as not found, so the job requests cannot open a work
 * ticket by its id.
 */
const find = (world: World, id: string, types: string) =>
  tickets(world).find(ticket => ticket.id === id && types.includes(ticket.workType))

const detail =
  (types: string): Handler =>
  ({ id }, world) => {
    const ticket = find(world, id, types)
    return ticket ? yes(asTicket(ticket)) : no('没有该记录')
  }
/** The members that each decision sends, whatever its node asks for. */
const entered =
  'premitMode permitUser permitTimeStr actualStartStr finishTimeStr reportDateStr reportMethod systemState'
    .concat(' specialGuardian guardianContent otherMatters teamMembers remarks')
    .split(' ')
/**
 * Builds the handler for a decision; issue and crew name the request members that carry the
 * signature and the crew, which differ between the two kinds of ticket. All checks come before the
 * first change, so a refused request leaves the ticket as it was.
 */
const audit =
  (types: string, issue: string, crew: string): Handler =>
  (sent, world) => {
    const ticket = find(world, sent.id, types)
    // The task id changes with every decision, so a repeated or outdated request stops here.
    if (!ticket || sent.actTaskId !== ticket.actTaskId || sent.actProcInsld !== ticket.procInsId)
      return no('该任务已被处理')
    if (!waitsFor(ticket, sent.loginName)) return no('不是您的任务')
    const approved = sent.actFlag === 'yes'
    // Sending a ticket back needs no signature.
    if (approved && !world.uploads.has(sent[`${issue}.picPath`])) return no('没有签名')

    const { actTaskDefKey } = ticket
    // Members that were not sent are left out, so values entered at earlier nodes survive.
    const kept = entered.filter(member => member in sent)
    // Node names are not numeric, so Object.keys returns them as written in flows; reordering that
    // table changes the path of a review.
    const nodes = Object.keys(flows[ticket.workType])
    const userName = sent[`${issue}.userName`]
    // The entry takes the node read above, the one being decided, before the ticket moves on.
    ticket.issueList!.push({ actTaskDefKey, userName, actComment: sent.actComment, createDate: now() })
    ticket.crew.push(...(sent[crew]?.split(',') ?? []))
    // With workType 2, approving edit leads to persion, and approving final2 runs past the end and
    // leaves an empty node, which waits for nobody. A refusal returns to the first node, whatever
    // the current one, and keeps the history.
    Object.assign(ticket, Object.fromEntries(kept.map(member => [member, sent[member]])), {
      actTaskId: world.newId(),
      actTaskDefKey: approved ? (nodes[nodes.indexOf(actTaskDefKey) + 1] ?? '') : nodes[0],
    })
    return yes()
  }

export const answers: Answers = {
  'POST /uav/findAllWorkList': (sent, world) => page(waiting(world, sent, '123'), sent.pageNo, sent.pageSize),
  'POST /uav/ticketList': (sent, world) => yes(waiting(world, sent, '12')),
  'POST /uav/jobTicketList': (sent, world) => yes(waiting(world, sent, '3')),
  'POST /uav/ticketDetail': detail('12'),
  'POST /uav/jobTicketDetail': detail('3'),
  'POST /uav/persionList': () => yes(dict('1:当面通知', '2:电话下达', '3:派人送达')),
  'POST /uav/ticketAudit': audit('12', 'actTicketIssue', 'membersSign'),
  'POST /uav/jobTicketAudit': audit('3', 'actJobTicketIssue', 'groupMembersArr'),
  'POST /uav/signaturePicApp'(_params, world, { json }) {
    // Splitting at the full prefix accepts PNG data URLs alone; other text yields no second piece
    // and is refused.
    const [, picture] = String(json?.base64Str).split('data:image/png;base64,')
    if (!picture || !json.loginName) return no('没有签名')
    const name = `${world.newId()}.png`
    const path = `/userfiles/sign/${name}`
    world.uploads.set(path, { type: 'image/png', content: Buffer.from(picture, 'base64') })
    // Path and file name go back as one text with a comma between. The path is the key in
    // world.uploads that an approval is checked against.
    return yes(`${path},${name}`)
  },
}
