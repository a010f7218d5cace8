import { context } from '@/core/context'
import { toast } from '@/core/feedback'
import { asList } from '@/core/locals'
import { store, type Stored } from '@/core/refusals'
import { back } from '@/core/screens'
import { byId, isJustSent, type LookUp, repeatable, saving } from '@/kit/saving'
import { orNothing } from '@/kit/load'
import type { Signing } from '@/kit/signature/signing'
import type { Whose } from '@/kit/signature/whose'
import { sayBelow } from '../answers'
import { replaceSign, saveSign } from '../assumed'
import { askCards, type LineCardData } from '../cards/requests'
import type { Business } from '../correction'
import type { Sheet } from '../sheet'
import { askUser } from '../sheets/requests'
import { isPast, membersLeft } from '../steps'
import { type Signer, type SignRequest, type Ticket, type TicketMess, ticketSigns, waitingTickets } from './signRequest'

export interface JxglParams extends Signer {
  item: SignRequest | TicketMess
  /** Passed on to the server: "2" for all but work tickets. */
  signType?: '2'
}

type Signed = Sheet | Ticket | SignRequest
type Look = LookUp<[string], Signed>
/** The picture goes straight to its record; the screen below loads that again. `place` tells it from all others. */
function storing(
  place: string,
  request: (base64Str: string) => Stored,
  lookUp: Look,
  isDue = async () => true,
): Pick<Signing, 'store'> {
  const save = saving({
    wait: '签名提交中,请稍候...',
    keptAs: `sign ${place}`,
    async prepare() {
      if (await isDue()) return true
      back() // to the form, which shows the record as it is now
    },
    send: (base64Str: string) => store(request(base64Str), sayBelow),
    lookUp,
    settled: () => toast('保存签名成功!', 'bottom'),
    leave: back,
    aside: back,
  })
  return { store: async base64Str => void (await save(base64Str)) }
}
/** Which signature it is: a sheet has one of each step, and of each member. */
const placeOf = (item: JxglParams['item']) =>
  ('ticketId' in item
    ? [item.ticketId, item.signPersonType]
    : [item.id, item.pushType, item.workStatus, item.currentSignType, item.currentUserName]
  ).join()
/**
 * A ticket that waits for the user, for this signature or his next one, says whether it has this one. It waited for him when
 * the pad was opened: where it does so no longer right after, he has signed. Later it may have been sent back, or given to a
 * colleague.
 */
const lookUpTicket = ({ ticketId, signPersonType }: TicketMess): Look => ({
  async find({ time }) {
    const ticket = (await waitingTickets()).find(({ id }) => id === ticketId)
    const own = ticketSigns.find(sign => sign.signPersonType === signPersonType)
    const isUntold = ticket ? !own || ticket.ticketStatus < own.status : !isJustSent(time)
    if (isUntold) return { is: 'unknown' }
    const isSigned = !ticket || ticket.ticketStatus > own!.status || ticket[own!.path]
    return isSigned ? { is: 'present', record: ticket ?? { id: ticketId, ticketStatus: '' } } : { is: 'absent' }
  },
})
/**
 * A line card does not name those who have signed it on the tower. Where it has as many of their signatures as before,
 * this one has not arrived; where it has more, a colleague may have signed on his own phone, and the user is asked.
 */
function towerSigns({ id }: SignRequest): Look {
  async function count() {
    const { t } = await askCards<LineCardData>('/jxWorkTask/getXlsbkDetail', { id })
    return t && asList(t.wlist).length
  }
  return {
    sent: () => orNothing(count()),
    async find({ sent }) {
      const now = await count()
      if (now === undefined) return { is: 'unknown' }
      return now === sent ? { is: 'absent' } : { is: 'unknown', hint: `塔上签名：提交前${sent ?? '未知'}，现在${now}` }
    },
  }
}
/** It waited for the user when it went out. Later than a moment after that, a colleague may have given it. */
const listedSign = (request: SignRequest, isWaiting: NonNullable<Signer['isWaiting']>): Look => ({
  async find({ time }) {
    const waits = await isWaiting()
    if (waits === undefined) return { is: 'unknown' }
    if (waits) return { is: 'absent' }
    return isJustSent(time) ? { is: 'present', record: request } : { is: 'moved' }
  },
})
/** How it is found out whether a signature whose answer got lost has arrived. */
function lookUpOf({ item, isWaiting }: JxglParams): Look {
  if ('ticketId' in item) return lookUpTicket(item)
  // given at the tower
  if (item.pushType === 'lineSign' && item.currentSignType === '01') return towerSigns(item)
  // on a briefing or a control card, and for the leader of a line card, the second signature only replaces the first
  if (item.pushType !== 'workSign') return isWaiting ? listedSign(item, isWaiting) : repeatable
  const { id, workStatus = '', currentUserName } = item
  return byId<Signed, [string]>(async () => {
    const { t: sheet } = await askUser<Sheet>('/User/getGzrwdDetail', { id }, 15_000)
    if (!sheet?.workStatus) return { refused: '' }
    // the server moves a sheet on when it is signed; at the step of the members, when the last of them has signed
    if (isPast(sheet, workStatus)) return { rows: [sheet] }
    if (!currentUserName) return { rows: [] }
    const left = await membersLeft(id)
    if (!left) return { refused: '' }
    return { rows: left.some(({ personName }) => personName === currentUserName) ? [] : [sheet] }
  })
}

function captionOf(item: JxglParams['item']) {
  if (!('ticketId' in item)) return [item.label, item.content]
  const signature = ticketSigns.find(({ signPersonType }) => signPersonType === item.signPersonType)
  return [item.ticketCode, item.lineName, signature?.content]
}

/** Where sheets, their cards and work tickets are signed. */
export function jxglCtrl(params: JxglParams): Signing {
  const { item, signType, whose, replaces, isAsSeen } = params
  return {
    title: '签名',
    whose,
    replaces,
    caption: captionOf(item).filter(Boolean).join(' '),
    ...storing(
      placeOf(item),
      base64Str => saveSign({ ...item, signType, userId: context.user.id, base64Str }),
      lookUpOf(params),
      isAsSeen,
    ),
  }
}

export interface UpdateSignParams {
  item: Business
  whose: Whose
  /** What it is for. */
  caption?: string
}
/** Takes a new signature in place of a stored one. */
export const updateSignCtrl = ({ item, whose, caption }: UpdateSignParams): Signing => ({
  title: '修改签名',
  whose,
  caption,
  ...storing(item.businessId, base64Str => replaceSign({ ...item, userId: context.user.id, base64Str }), repeatable),
})
