import type { StateTaking } from '@/core/screens'
import type { Ticket, TicketRow } from './requests'

/** What the user enters at the nodes, under the names that it is sent with. */
export interface Entered {
  actComment: string
  premitMode: string
  permitUser: string
  permitTimeStr: string
  actualStartStr: string
  finishTimeStr: string
  reportDateStr: string
  reportMethod: string
  systemState: string
  specialGuardian: string
  guardianContent: string
  otherMatters: string
  teamMembers: string
  remarks: string
}
export type Key = keyof Entered
export type Block = 'review' | 'permit' | 'end'

/** What the page shows at one node of the workflow. */
export interface Node {
  name: string
  /** How many of the kind's sections are shown, from the first. */
  sections: number
  blocks: Block[]
  /** The block that has the opinion box. */
  opinion?: Block
  /** The node has no opinion box, and sends an empty opinion. */
  emptyOpinion?: true
  /** The ticket can be refused here. */
  refuses?: true
  /** The approve button's label, when not the usual one. */
  approve?: string
  /** The fields that begin filled: with the user's name, or with the time now. */
  presets?: Key[]
  /** The node before has entered the block, and here it is only confirmed: a preset fills just what is missing. */
  confirms?: boolean
}
/** What an earlier node has left: the decisions made there, and the members that they have filled. */
export interface Section {
  title: string
  nodes: string[]
  shows?: (Key & keyof Ticket)[]
}
export interface Kind {
  name: string
  /** The screen that shows one of them. */
  state: StateTaking<{ item: TicketRow }>
  /** The request for all of the user's, which come in one piece. */
  list: string
  detail: string
  audit: string
  /** The signature's record in a decision, and its member that names the ticket. */
  issue: [record: string, id: string]
  /** The member that carries the crew's signatures, and the title over them. */
  crew?: { key: string; title: string }
  /** A refusal needs no signature. */
  refusesUnsigned?: true
  /** The user picks no time: all times are filled with the current one. */
  fixedTimes?: true
  /** The fields that begin filled at every node. */
  presets: Key[]
  /** The fields of the two blocks, and those that every node has. All of them go out with each decision. */
  fields: Record<'permit' | 'end' | 'notes', Key[]>
  sections: Section[]
  /** In the order of the workflow, under the server's names for them. */
  nodes: Record<string, Node>
  /** The page at a node that is none of these. */
  otherwise: Omit<Node, 'name'>
}

const permit = ['premitMode', 'permitUser', 'permitTimeStr'] satisfies Key[]
/** A node with one block, in which the opinion box stands. */
const opinionIn = (block: Block) => ({ blocks: [block], opinion: block })
/** The last two nodes, which every kind has. */
const ends = (node: Omit<Node, 'name' | 'blocks'>) => ({
  final: { name: '终结', ...opinionIn('end'), ...node },
  final2: { name: '终结审核', ...opinionIn('end'), confirms: true, ...node },
})
const firstSignature: Node = { name: '负责人签名', sections: 0, blocks: [], approve: '提交签名' }

const workTicket: Kind = {
  name: '工作票',
  state: 'ticketDetail',
  list: '/uav/ticketList',
  detail: '/uav/ticketDetail',
  audit: '/uav/ticketAudit',
  issue: ['actTicketIssue', 'ticketId'],
  crew: { key: 'membersSign', title: '工作班成员确认任务和安全措施' },
  refusesUnsigned: true,
  presets: [],
  fields: {
    permit,
    end: ['finishTimeStr', 'reportDateStr', 'reportMethod', 'systemState'],
    notes: ['specialGuardian', 'guardianContent', 'otherMatters'],
  },
  sections: [
    { title: '主任审核', nodes: ['audit0'] },
    { title: '签发', nodes: ['audit'] },
    { title: '许可', nodes: ['permit'], shows: permit },
    { title: '许可确认', nodes: ['persion'] },
  ],
  nodes: {
    sign: firstSignature,
    audit0: { name: '主任审核', sections: 0, ...opinionIn('review'), refuses: true },
    audit: { name: '签发', sections: 0, ...opinionIn('review'), refuses: true },
    permit: {
      name: '许可',
      sections: 2,
      ...opinionIn('permit'),
      refuses: true,
      presets: ['permitUser', 'permitTimeStr'],
    },
    persion: {
      name: '许可确认',
      sections: 2,
      ...opinionIn('permit'),
      confirms: true,
      presets: ['permitUser', 'permitTimeStr'],
    },
    ...ends({ sections: 4, presets: ['finishTimeStr', 'reportDateStr'] }),
  },
  otherwise: { sections: 4, blocks: ['review'], refuses: true },
}

const workOrder: Kind = {
  name: '工作单',
  state: 'workOrderDetail',
  list: '/uav/ticketList',
  detail: '/uav/ticketDetail',
  audit: '/uav/ticketAudit',
  issue: ['actTicketIssue', 'ticketId'],
  fixedTimes: true,
  presets: ['permitUser'],
  fields: {
    permit,
    end: ['actualStartStr', 'finishTimeStr', 'reportDateStr', 'reportMethod', 'systemState'],
    notes: [],
  },
  sections: [
    { title: '签名与修改', nodes: ['sign', 'edit'] },
    { title: '开工许可', nodes: ['persion'], shows: permit },
  ],
  nodes: {
    sign: firstSignature,
    edit: { name: '修改', sections: 0, ...opinionIn('review'), refuses: true },
    persion: { name: '开工许可', sections: 1, ...opinionIn('permit'), refuses: true, presets: ['permitTimeStr'] },
    ...ends({ sections: 2, presets: ['actualStartStr', 'finishTimeStr', 'reportDateStr'] }),
  },
  otherwise: { sections: 2, blocks: ['review'], refuses: true },
}

const jobTicket: Kind = {
  name: '任务单',
  state: 'jobTicketDetail',
  list: '/uav/jobTicketList',
  detail: '/uav/jobTicketDetail',
  audit: '/uav/jobTicketAudit',
  issue: ['actJobTicketIssue', 'jobId'],
  crew: { key: 'groupMembersArr', title: '小组成员签名' },
  presets: ['permitUser', 'permitTimeStr', 'finishTimeStr'],
  fields: { permit, end: ['finishTimeStr'], notes: ['teamMembers', 'remarks'] },
  sections: [
    { title: '签发', nodes: ['audit0'] },
    { title: '小组负责人确认', nodes: ['sign'] },
    { title: '许可人确认', nodes: ['permit'], shows: permit },
    { title: '许可', nodes: ['persion'] },
  ],
  nodes: {
    audit0: { name: '签发', sections: 0, ...opinionIn('review'), refuses: true },
    sign: { name: '小组负责人确认', sections: 0, blocks: [], emptyOpinion: true, approve: '确认提交' },
    permit: { name: '许可人确认', sections: 0, blocks: ['permit'], approve: '确认提交' },
    persion: {
      name: '许可',
      sections: 2,
      blocks: ['permit', 'review'],
      opinion: 'review',
      confirms: true,
      refuses: true,
    },
    ...ends({ sections: 4 }),
  },
  otherwise: { sections: 2, blocks: [], refuses: true },
}

/** By `workType`. */
export const kinds = { 1: workTicket, 2: workOrder, 3: jobTicket }
export type WorkType = keyof typeof kinds
