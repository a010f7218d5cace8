import { context } from '@/core/context'
import { alert } from '@/core/feedback'
import { asList } from '@/core/locals'
import { every, goto, gotoDetail, whetherShown } from '@/core/screens'
import { spokenTime } from '@/kit/dates/format'
import type { RowLook } from '@/kit/list'
import { type PaperStep, stepsAt, whoseTurn } from '@/kit/paper/paperSteps'
import { papersLike } from '../cloud'
import { isMe } from '@/kit/signature/whose'
import { paperList } from '../paperList'
import { safetyList } from './assumed'
import { type Card, safetyTypes } from './card'

/** What a card has lost since it was saved here; nothing where the cloud does not answer. */
export type Overwritten = '签名' | '提交状态' | '内容' | false | undefined
/** A card that was saved here with signatures or changed rows, and has to be looked at once more. */
interface SavedCard {
  name: string
  savedAt: number
  isOverwritten: () => Promise<Overwritten>
}
declare module '@/core/context' {
  interface Context {
    savedCards?: SavedCard[]
  }
}
/**
 * Where a crew fills and signs a card on several phones, a colleague's save may still be under way when one's own is
 * done, and put the card back as he had read it. On a weak signal that takes up to a minute: the list, which opens after
 * a save, then looks once more.
 */
function lookAfterSaved() {
  const isShown = whetherShown()
  every(15_000, async () => {
    const isDue = ({ savedAt }: SavedCard) => Date.now() - savedAt >= 60_000
    for (const card of asList(context.savedCards).filter(isDue)) {
      const lost = await card.isOverwritten()
      // without an answer, or where the user has gone elsewhere meanwhile, it is looked at again the next time
      if (lost === undefined || !isShown()) continue
      const listed = asList(context.savedCards)
      // it has been saved anew meanwhile, or the user has logged out
      if (!listed.includes(card)) continue
      context.savedCards = listed.filter(other => other !== card)
      if (lost) void alert('提示', `${card.name}被同事同时保存，有${lost}未能保留，请打开该卡核对后补上。`)
    }
  })
}

export const lists = {
  trainingList: { list: 'trainingCardList', counts: 'trainingCardNumber', tab: 'trainingCardStatus' },
  workSafetyList: safetyList,
}
export const numberOf = ({ trainingCardNumber, safetyCardNumber }: Card) => trainingCardNumber || safetyCardNumber
/** The cards on the server with the number of the one that was sent. */
export const cardsNumberedAs = (state: keyof typeof lists, sent: Card) =>
  papersLike(lists[state], sent, [sent.trainingCardNumber ? 'trainingCardNumber' : 'safetyCardNumber'], 'writeDate')

export function trainingSteps(card: Card) {
  const at = Number(card.status ?? 1) - 1
  const steps = [
    { name: '培训签名', who: card.trainingLeaderName },
    { name: '负责人签名', who: card.auditUserName },
  ]
  return stepsAt(steps, at, isMe([card.trainingLeader, card.auditUserId][at], steps[at]?.who))
}

const isSeveral = (card: Card) => String(card.safetyType) === safetyTypes.several
/**
 * How many of its two signatures a card has. A single team hands its card in as "3". The card of several teams cannot
 * be saved unsigned, and stays "1". The work leader's signature makes both "2".
 */
function safetyStep(card: Card) {
  const status = String(card.status ?? '1')
  if (status === '1') return card.id && isSeveral(card) ? 1 : 0
  return status === '2' ? 2 : 1
}
export function safetySteps(card: Card) {
  const at = safetyStep(card)
  const steps = [
    { name: '班组签名', who: card.teamLeaderName },
    { name: '负责人签名', who: card.workLeaderName },
  ]
  return stepsAt(steps, at, isMe([card.teamLeader, card.workLeader][at], steps[at]?.who))
}

interface CardTexts {
  work?: string
  number?: string
  lines: (string | undefined)[]
}
function toneOf(steps: PaperStep[]) {
  if (steps.some(step => step.mine)) return 'warn'
  return steps.at(-1)!.state === 'done' ? 'good' : undefined
}
const look = (steps: PaperStep[], { work, number, lines }: CardTexts): RowLook => ({
  title: work || number,
  right: whoseTurn(steps),
  tone: toneOf(steps),
  lines: [...lines, work && number],
})
const common = { labels: ['班组签名', '负责人签名', '已完成'], mixed: true } as const

export function trainingListCtrl() {
  lookAfterSaved()
  return paperList<Card>({
    ...common,
    ...lists.trainingList,
    title: '检修现场培训卡',
    kept: 'trainingCardStatus',
    row: card =>
      look(trainingSteps(card), {
        work: card.lineName,
        number: card.trainingCardNumber,
        lines: [[card.trainingTeam, spokenTime(card.writeDate)].filter(Boolean).join(' · ')],
      }),
    open: card => gotoDetail(String(card.status) === '3' ? 'trainingDetail' : 'trainingForm', card),
    buttons: () => [{ label: '新建培训卡', look: 'main', icon: 'plus', run: () => goto('trainingForm') }],
  })
}

const isOpen = (card: Card) => String(card.status) === '1'
function safetyState(card: Card) {
  if (isSeveral(card)) return 'workSafetyMoreDetail'
  return isOpen(card) ? 'workSafetyForm' : 'workSafetyDetail'
}
export function workSafetyListCtrl() {
  lookAfterSaved()
  return paperList<Card>({
    ...common,
    ...lists.workSafetyList,
    title: '作业安全控制卡',
    kept: 'workSafetyCardStatus',
    row(card) {
      const team = [isSeveral(card) ? '多班组' : '单班组', card.workTeam].join(' ')
      const { workName: work, safetyCardNumber: number, writeDate } = card
      return look(safetySteps(card), { work, number, lines: [`${team} · ${spokenTime(writeDate)}`] })
    },
    open: card => gotoDetail(safetyState(card), card),
    // a card of several teams can be changed until the work leader has signed it
    actions: card => [
      isSeveral(card) &&
        isOpen(card) && { label: '修改', look: 'aside', run: () => gotoDetail('workSafetyMoreForm', card) },
    ],
    buttons: () => [
      { label: '单班组卡', look: 'main', icon: 'plus', run: () => goto('workSafetyForm') },
      { label: '多班组卡', look: 'main', icon: 'plus', run: () => goto('workSafetyMoreForm') },
    ],
  })
}
