import { alert, choose, confirm, showToastTop } from '@/core/feedback'
import { asList } from '@/core/locals'
import { ask } from '@/core/screens'
import { disown, enterInto, sortedJson } from '@/kit/form'
import { isMe } from '@/kit/signature/whose'
import type { Card, Signer } from './card'
import { type CardKind, isWithCrew, signatures, type Slot, stageOf, textIn } from './cardKind'

/** What a signature was given for: it counts for nothing else. */
interface Given {
  task?: string
  /** Whose it is, where the card names him. */
  by?: string
  /** What the rows of the stored card may say by now: as the signer has read them, or as they went out from here. */
  read: string[]
  /** What the rows in the form said, which may hold more by then. */
  under: string
}
/** What the screen shows, and keeps while the phone has ended the client. */
export interface Shown {
  card: Card
  /** The signatures that were given on this phone, by their member of the card or their signer. */
  given: Record<string, Given | undefined>
}

const imageOf = (signer?: Signer) => signer?.sign64Url || signer?.signUrl
/** Where a card is signed: the members of its own signatures, and the people who have signed. */
export const signaturesIn = (card: Card): string[] => [
  ...signatures.filter(key => card[key]),
  ...[...asList(card.trainingUserList), ...asList(card.safetyUserList)].filter(imageOf).map(signer => signer.userId),
]

/** How a card is signed, and what becomes of its signatures when it changes under them. */
export function cardSigning(shown: Shown, kind: CardKind) {
  const card = () => shown.card
  const editable = () => !!kind.form && isWithCrew(card())
  const rowsOf = (of: Card) => sortedJson(kind.rows.map(({ key }) => of[key] ?? []))
  const crewOf = (of: Card) => (kind.signers ? asList(of[kind.signers.key]) : [])
  /** Whether "暂存" saves the card, which then waits for the same people as before. */
  const isStaying = (status?: string) =>
    stageOf({ status }) === stageOf(card()) && kind.saves(card()).some(one => one.status === status)

  // ---- signing

  const textsOf = (of: Card) => kind.rows.map(list => textIn(list, of)).join('\n')
  /** The rows of the stored card as they were opened, and as they may have gone out since. */
  let read: string[] = []
  /** The signatures that the cloud had when the card was read last; none while a save may have changed them. */
  let inCloud: Record<string, unknown> = {}
  function noteSignatures(stored: Card) {
    const ofCrew = crewOf(stored).map(signer => [signer.userId, imageOf(signer)])
    inCloud = Object.fromEntries([...signatures.map(key => [key, stored[key]]), ...ofCrew])
  }
  function opened(stored: Card) {
    read = [textsOf(stored)]
    noteSignatures(stored)
  }
  function goesOut(stored: Card, sent: Card) {
    read = [stored, sent].map(textsOf)
    inCloud = {}
    for (const [name, given] of Object.entries(shown.given)) note(name, given)
  }
  function note(name: string, given?: Partial<Given>) {
    shown.given = { ...shown.given, [name]: given && { under: textsOf(card()), ...given, read } }
  }
  async function signAs(signer: Signer) {
    if (!editable()) return
    const { userId: id, userName: name } = signer
    const replaces = !!imageOf(signer) && !shown.given[id]
    const image = await ask('jxCardSignUser', { title: kind.signers!.title, whose: { id, name }, replaces })
    if (!image) return
    enterInto(signer, { sign64Url: image })
    note(id, { task: card().groupTaskId })
  }
  function unsign(signer: Signer) {
    enterInto(signer, { sign64Url: '', signUrl: '' })
    note(signer.userId)
  }
  /** The button stands beside those for signing, and who has signed on his own phone may be gone: a slip is asked about. */
  async function takeBack(signer: Signer) {
    const { userId: id, userName: name = '' } = signer
    if (shown.given[id] || isMe(id, name) || (await confirm('提示', `确定清除${name}的签名吗？`))) unsign(signer)
  }
  async function sign({ key, whose, title = '签名', also, refusal }: Slot) {
    if (refusal) return showToastTop(refusal)
    const replaces = !!card()[key] && !shown.given[key]
    const image = await ask('jxCardSignUser', { title, whose: whose(card()), replaces })
    if (!image) return
    enterInto(card(), { [key]: image, ...also?.(image) })
    note(key, { task: card().groupTaskId, by: whose(card()).id })
  }
  const clear = ({ key, also }: Slot) => enterInto(card(), { [key]: '', ...also?.('') })

  // ---- the user chooses the task

  /** Signatures count for their own task only, and for their own day. So does the word that one may be left out. */
  function forgetAll() {
    leftOut.clear()
    crewOf(card()).filter(imageOf).forEach(unsign)
    shown.given = {}
    for (const key of signatures) if (card()[key]) enterInto(card(), { [key]: '' })
  }
  /** The same task may have another leader by now: what the one `before` has signed is not his. */
  function clearFormerLeaders(before: Card) {
    for (const slot of kind.slots(card())) {
      const former = slot.whose(before).id
      if (card()[slot.key] && former && former !== slot.whose(card()).id) clear(slot)
    }
  }

  // ---- right before a save

  /**
   * What was signed here before the phone ended the client comes back with the form, also under rows that colleagues have
   * changed since. False if there is such a signature: the user is told, once, and reads them first.
   */
  function isReadSinceSigned() {
    const unread = Object.entries(shown.given).filter(([, given]) => given && !given.read.includes(read[0]))
    for (const [name, given] of unread) note(name, given)
    if (unread.length) void alert('提示', '签名后该卡内容有改动，请核对后重新提交')
    return !unread.length
  }
  /**
   * A colleague may have given the `stored` card another task since the crew signed it here, or the same task another
   * leader, also while the phone had ended the client: then those signatures are taken off again, and the user is told.
   * False if there were any.
   */
  function isStillSigned(stored: Card) {
    const isOther = (then?: string, now?: string) => !!then && !!now && then !== now
    let isAsGiven = true
    function check<R extends object>(name: string, from: R, members: (keyof R & string)[], before?: R, by?: string) {
      const given = shown.given[name]
      if (!isOther(given?.task, card().groupTaskId) && !isOther(given?.by, by)) return
      note(name)
      for (const member of members) {
        if (!from[member] || from[member] === before?.[member]) continue
        disown(from, member)
        Object.assign(from, { [member]: before?.[member] })
        isAsGiven = false
      }
    }
    /** A signature was taken off here, and its signer has signed anew on his own phone since: that one stays. */
    function keepAnew<R extends object>(name: string, from: R, members: (keyof R & string)[], before?: R) {
      const [own, now] = [from, before].map(of => members.map(member => of?.[member]).find(Boolean))
      const isAnew = !own && !!now && !!inCloud[name] && now !== inCloud[name]
      if (!isAnew || stored.groupTaskId !== card().groupTaskId) return
      for (const member of members) {
        disown(from, member)
        Object.assign(from, { [member]: before?.[member] })
      }
      answered = '' // he may have signed what stood there before
    }
    for (const { key, whose, also } of kind.slots(card())) {
      const members = [key, ...(Object.keys(also?.('') ?? {}) as (keyof Card)[])]
      check(key, card(), members, stored, whose(card()).id)
      if (whose(stored).id === whose(card()).id) keepAnew(key, card(), members, stored)
    }
    for (const signer of crewOf(card())) {
      const storedRow = crewOf(stored).find(({ userId }) => userId === signer.userId)
      check(signer.userId, signer, ['sign64Url'], storedRow)
      keepAnew(signer.userId, signer, ['sign64Url', 'signUrl'], storedRow)
    }
    noteSignatures(stored)
    if (!isAsGiven) void alert('提示', '该卡的工作任务或负责人已被同事更改，请核对后重新签名。')
    return isAsGiven
  }

  /** Whom the user has agreed to leave out. */
  const leftOut = new Set<string>()
  /**
   * As `status` hands the card in, nobody of the crew can sign it any more: somebody may have been forgotten, or have his
   * signature still on his own phone. Returns those.
   */
  function missingFor(status?: string) {
    if (!editable() || stageOf({ status }) === stageOf(card())) return []
    // a leader who has signed as such is not asked for his second signature, among the crew
    const leaders = kind.slots(card()).flatMap(({ key, whose }) => (card()[key] ? [whose(card()).id] : []))
    return crewOf(card()).filter(
      signer => !imageOf(signer) && !leaders.includes(signer.userId) && !leftOut.has(signer.userId),
    )
  }

  /** Who else has signed other rows than the card has now, and how his signature is taken off. */
  function othersUnread(stored: Card) {
    const isUnread = (name: string, image?: string, known?: string) => {
      const signed = image === known ? textsOf(stored) : shown.given[name]?.under
      return !!image && signed !== undefined && signed !== textsOf(card())
    }
    const leaders = kind.slots(card()).flatMap(slot => {
      const { id, name = slot.label } = slot.whose(card())
      return isUnread(slot.key, card()[slot.key], stored[slot.key]) ? { id, name, takeOff: () => clear(slot) } : []
    })
    const crew = crewOf(card()).flatMap(signer => {
      const { userId: id, userName: name = '' } = signer
      const known = crewOf(stored).find(({ userId }) => userId === id)
      return isUnread(id, imageOf(signer), imageOf(known)) ? { id, name, takeOff: () => unsign(signer) } : []
    })
    return [...leaders, ...crew].filter(({ id, name }) => !isMe(id, name))
  }
  /** What the user has been asked last, and need not be asked again. */
  let answered = ''
  /**
   * Who signs a card has read its rows. Where they have changed under the signatures of others, the user says what becomes
   * of those, and also whether he hands the card in without somebody's signature. `renewed` puts the card into the form as
   * it is stored, and returns it so. False when the card is not to be sent as it stands.
   */
  async function isSignedAsRead(renewed: () => Promise<Card | false>, status?: string) {
    for (;;) {
      const stored = await renewed()
      if (!stored) return false
      const missing = missingFor(status)
      if (missing.length) {
        const names = missing.map(({ userName }) => userName).join('、')
        const buttons = { ok: '仍要提交', cancel: '返回签名' }
        if (!(await confirm('提示', `${names}尚未签名，提交后不能再签。`, buttons))) return false
        for (const { userId } of missing) leftOut.add(userId)
        continue // he may have called them, and they have signed on their own phones
      }
      const theirs = othersUnread(stored)
      const names = [...new Set(theirs.map(({ name }) => name))].join('、')
      const asked = sortedJson([names, textsOf(stored), textsOf(card())])
      if (!theirs.length || asked === answered) return true
      const choices = [{ text: '清除签名，请其重新签名' }, { text: '仅更正文字，保留签名' }]
      const chosen = await choose(`${names}签名后，内容有改动。`, choices, '返回填写')
      if (chosen === undefined) return false
      if (chosen === 0) {
        for (const { takeOff } of theirs) takeOff()
        // what is handed in, they sign first; what is only kept goes out, and they can sign it on their own phones
        if (!isStaying(status)) return false
      }
      // while he asked the signers, the crew may have signed the card, or handed it in: it is read once more
      answered = asked
    }
  }

  return {
    editable,
    rowsOf,
    isStaying,
    opened,
    goesOut,
    signAs,
    unsign: takeBack,
    sign,
    forgetAll,
    clearFormerLeaders,
    isReadSinceSigned,
    isStillSigned,
    isSignedAsRead,
  }
}
