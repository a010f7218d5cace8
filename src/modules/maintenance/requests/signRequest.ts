import { context } from '@/core/context'
import { asList } from '@/core/locals'
import { goto } from '@/core/screens'
import { unrefused } from '@/kit/load'
import type { Whose } from '@/kit/signature/whose'

/** One signature that a record waits for. */
export interface SignRequest {
  id: string
  /** A sheet's step, a control card, a briefing, a line card. */
  pushType: 'workSign' | 'cardSign' | 'safeSign' | 'lineSign'
  /** What the signature is called. */
  content: string
  /** The record's number or line, where the signer has not come from the record itself. */
  label?: string
  workStatus?: string
  currentUserName?: string
  /** Which of the record's signatures it is. */
  currentSignType?: string
}
/** One signature that a work ticket waits for. */
export interface TicketMess {
  ticketId: string
  lineName?: string
  ticketCode?: string
  signPersonType: string
}

export interface Signer {
  whose: Whose
  /** The record has this signature already. */
  replaces?: boolean
  /**
   * For a signature that carries what stands in its form: reads the record again right before the save, and returns false
   * where a colleague has changed it, which the user has been told.
   */
  isAsSeen?: () => Promise<boolean>
  /** For one from the user's list: whether it still waits for him. Nothing where the server does not say. */
  isWaiting?: () => Promise<boolean | undefined>
}
export const signRecord = (item: SignRequest, signer: Signer) => goto('jxgl', { item, signType: '2', ...signer })

/** The signatures of a work ticket. Each is due at its `status`; `path` names the ticket's member that holds it. */
export const ticketSigns = [
  { status: '07', path: 'ticketIssuePicPath1', content: '工作票签发', signPersonType: '1' },
  { status: '08', path: 'ticketAuditPicPath', content: '工作票审核', signPersonType: '2' },
  { status: '09', path: 'ticketPermitAuditPicPath', content: '工作票许可审核', signPersonType: '3' },
  { status: '11', path: 'ticketIssuePicPath2', content: '工作票负责人签名', signPersonType: '4' },
] as const

export type Ticket = { id: string; ticketStatus: string; ticketCode?: string; lineName?: string } & Partial<
  Record<(typeof ticketSigns)[number]['path'], string>
>
/** The work tickets that wait for the user. */
export async function waitingTickets() {
  const params = { ticketIssueId1: context.user.id }
  return asList(await unrefused<Ticket[]>({ method: 'post', url: '/jxgl/getSignatureByUserId', params, timeout: 2500 }))
}

/** The signatures of a briefing, in their order. */
export const briefingSigns = [
  { slot: 'jdr', currentSignType: '01', who: '交底人', content: '交底人签名' },
  { slot: 'jsjdr', currentSignType: '02', who: '接受交底人', content: '接受交底人签名' },
  { slot: 'fzr', currentSignType: '03', who: '负责人', content: '负责人签名' },
] as const
