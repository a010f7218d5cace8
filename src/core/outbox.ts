import { account } from './context'
import { deleteFileByPath } from './helpers'
import { RequestFailed } from './http'
import {
  allEntries,
  changed,
  entryOf,
  forget,
  isMine,
  keepFile,
  noteSent,
  plain,
  refresh,
  reloadEntries,
  waitingFor,
} from './outboxEntries'
import { type NewOutgoing, type Outgoing, outboxStore } from './outboxStore'
import { aborted, forgetTurn, inTurn } from './outboxTurn'
import {
  idIn,
  isLoggedOut,
  isLost,
  listedFile,
  recordOpened,
  stopsAll,
  upload,
  type UploadAnswer,
  whyNotSent,
} from './upload'

// Sends what the outbox holds. `outboxEntries.ts` writes it down, `outboxTurn.ts` lets one page send at a time.
export { entryOf, idOfSent, keepFile, letGo, outbox, waitingFor, written } from './outboxEntries'
export type { NewOutgoing, Outgoing } from './outboxStore'

/** Reads what the last run left, as a new start does, and from then on follows the client's other pages. */
export async function reloadOutbox() {
  underway.clear()
  takenBack.clear()
  forgetTurn()
  outboxStore.listen(({ accepted }) => (accepted ? tellAccepted(...accepted) : void refresh()))
  await reloadEntries()
}

/**
 * Writes a file down and sends it at once. Fails when the server did not take it or could not be reached, and the file
 * then stays here.
 */
export function sendFile(what: NewOutgoing) {
  const entry = keepFile(what)
  entry.state = 'sending'
  return (
    underway.get(entry.id) ??
    asUnderway(
      entry,
      inTurn(() => deliver(entry)),
    )
  )
}

/** The files that are on their way: whoever wants to send one of them waits for the same answer. */
const underway = new Map<string, Promise<void>>()
function asUnderway({ id }: Outgoing, sending: Promise<void>) {
  const settling = sending.finally(() => underway.delete(id))
  underway.set(id, settling)
  return settling
}

async function deliver(entry: Outgoing, signal?: AbortSignal) {
  // another page has sent it, or the user has deleted it
  if (!allEntries.has(entry.id)) return
  Object.assign(entry, { state: 'sending', reason: undefined, refused: false })
  let answer: UploadAnswer
  try {
    answer = (await storedFile(entry)) ?? (await transfer(entry, signal))
  } catch (failure) {
    const reason = whyNotSent(failure)
    Object.assign(entry, { state: 'failed', share: 0, reason, refused: !!reason && !isLoggedOut(failure) })
    throw failure
  }
  const undo = takenBack.get(entry.id)
  if (undo) {
    takenBack.delete(entry.id)
    if (isMine(entry)) void undo(answer)
    return
  }
  // of a file that stays on the phone, nothing else tells that it has gone up
  if (entry.deletable || entry.keep) noteSent(entry.file, idIn(answer))
  const following = handOn(entry, answer)
  const struckOff = forget(entry)
  tellAccepted(entry, answer)
  outboxStore.tell({ accepted: [plain(entry), answer] })
  await struckOff
  if (!entry.keep) await deleteFileByPath(entry.file)
  // if it fails it stays in the outbox, as any other
  if (following) await asUnderway(following, deliver(following)).catch(() => {})
}
async function transfer(entry: Outgoing, signal?: AbortSignal) {
  const { url, server, file, mime, fields, accepted, unsure } = entry
  // written down first: the page may be closed at any moment from here on
  await setUnsure(entry, true)
  try {
    if (!isMine(entry) || !allEntries.has(entry.id)) throw new RequestFailed(url, -1)
    const onProgress = (share: number) => (entry.share = share)
    return await upload({ url, server, file, mime, fields, accepted, onProgress, signal })
  } catch (failure) {
    // refused, or broken off on its way: this time it has left nothing on the server
    if (whyNotSent(failure) || entry.share < 1) void setUnsure(entry, !!unsure)
    throw failure
  }
}
function setUnsure(entry: Outgoing, unsure: boolean) {
  entry.unsure = unsure
  return changed(entry)
}
/** What deletes a file on the server that the user has deleted while it was on its way there, by the entry's id. */
const takenBack = new Map<string, (answer: UploadAnswer) => unknown>()
/**
 * Takes back a file that the user has deleted: it is not sent any more, and goes from the phone. Where it may have
 * reached the server, `undo` deletes it there; it is given what the server answered.
 */
export async function takeBack(file: string, undo?: (answer: UploadAnswer) => unknown) {
  const entry = entryOf(file)
  if (entry?.state === 'sending') takenBack.set(entry.id, undo ?? (() => {}))
  else if (entry && undo) void undoStored(entry, undo)
  if (entry) await forget(entry)
  if (entry?.next) await deleteFileByPath(entry.next.file)
  if (!entry?.keep) await deleteFileByPath(file)
}

/** A file whose upload got no answer may be on the server all the same. */
async function undoStored(entry: Outgoing, undo: (answer: UploadAnswer) => unknown) {
  const stored = await storedFile(entry).catch(() => undefined)
  if (stored) await undo(stored)
}

/** What the server has of a file whose upload got no answer. Where it cannot say, twice is better than never. */
async function storedFile(entry: Outgoing) {
  if (!entry.unsure || !entry.listed || !isMine(entry)) return
  try {
    return await listedFile(entry.listed, entry.file)
  } catch (failure) {
    if (stopsAll(failure)) throw failure
  }
}
/** Gives the files that wait for this one what the server has answered; answers the one that now follows it, if any. */
function handOn(entry: Outgoing, answer: UploadAnswer) {
  const { next, recordIn, url, server, owner } = entry
  const record = recordOpened(answer)
  if (recordIn && record) {
    for (const other of allEntries.values()) {
      if (other.owner !== owner || other.account !== entry.account) continue
      other.fields[recordIn] ||= record
      void changed(other)
    }
  }
  if (!next) return undefined
  const id = idIn(answer)
  if (!id) {
    // without the id of its clip a cover belongs to nothing
    void deleteFileByPath(next.file)
    return undefined
  }
  const fields = { ...next.fields, [next.idAs]: id }
  const following = { file: next.file, url: next.url ?? url, server, owner, accepted: 'unrefused', fields } as const
  return keepFile(following, entry.account)
}

type Listener = (entry: Outgoing, answer: UploadAnswer) => void
const listeners = new Set<Listener>()
/** Told about every accepted file of the user, also those that went up later by themselves, or from another page. */
export function onAccepted(tell: Listener) {
  listeners.add(tell)
  return () => void listeners.delete(tell)
}
function tellAccepted(entry: Outgoing, answer: UploadAnswer) {
  if (!isMine(entry)) return
  for (const tell of listeners) tell(entry, answer)
}

export interface SendOptions {
  /** Gives up the file that is being sent and those behind it; they stay here. */
  signal?: AbortSignal
  /** Told about each file before it is sent. */
  step?: (entry: Outgoing) => void
  /** A file that does not go up holds back those behind it. */
  inOrder?: boolean
  /** The files behind one that cannot reach the server are tried all the same. */
  tryEach?: boolean
  /** Sends these files alone. */
  only?: (entry: Outgoing) => boolean
  /** Told when the server cannot be reached. */
  lost?: () => void
}
/**
 * Sends the files that wait or have failed, one after the other: those of one record, or all that the user has. Answers
 * how many still wait. Stops at the first that cannot reach the server, and when the user changes.
 */
export async function sendWaiting(owner?: string, how: SendOptions = {}) {
  const sender = account()
  const waiting = () =>
    [...allEntries.values()].filter(entry => entry.account === sender && (!owner || entry.owner === owner))
  /** A file that went ahead of its record and got no answer waits until its own record sends it; see `ahead`. */
  const isDue = (entry: Outgoing) => (owner || !entry.ahead || !entry.unsure) && (how.only?.(entry) ?? true)
  await inTurn(async () => {
    for (const entry of waiting().filter(isDue)) {
      if (how.signal?.aborted || !isMine(entry)) break
      const goesOn = await sendNext(entry, how)
      if (!goesOn) break
    }
  }, how.signal)
  return waiting().length
}
/** False when the files behind it have to wait. */
async function sendNext(entry: Outgoing, how: SendOptions) {
  // a tap on "send again" and the return of the connection may come together
  const sending = underway.get(entry.id)
  if (sending) await Promise.race([sending.catch(() => {}), aborted(how.signal)])
  if (sending || !allEntries.has(entry.id)) return true
  // the record that this file belongs to is just being opened by another one
  const lacksRecord = entry.recordIn && !entry.fields[entry.recordIn]
  if (lacksRecord && waitingFor(entry.owner).some(other => other.state === 'sending')) return true
  how.step?.(entry)
  try {
    await asUnderway(entry, deliver(entry, how.signal))
    return true
  } catch (failure) {
    if (isLost(failure)) how.lost?.()
    if (isLost(failure) && how.tryEach) return true
    return !stopsAll(failure) && !how.inOrder
  }
}

/** Why a record's files did not all go up, for the user; the network is named where no file has a reason of its own. */
export const whyWaiting = (owner: string, network = '网络不稳定，请重新上传!') =>
  waitingFor(owner).find(entry => entry.reason)?.reason ?? network
