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
  return underway.get(entry.id) ?? follows(entry, () => inTurn(() => deliver(entry)))
}

/** What is on its way, for those who wait for the same file. */
const underway = new Map<string, Promise<void>>()
function follows({ id }: Outgoing, start: () => Promise<void>) {
  const sending = start().finally(() => underway.delete(id))
  underway.set(id, sending)
  return sending
}
const send = (entry: Outgoing, signal?: AbortSignal) => follows(entry, () => deliver(entry, signal))

async function deliver(entry: Outgoing, signal?: AbortSignal) {
  // another page has sent it, or the user has deleted it
  if (!allEntries.has(entry.id)) return
  Object.assign(entry, { state: 'sending', reason: undefined, refused: false })
  let answer: UploadAnswer
  try {
    answer = (await alreadyThere(entry)) ?? (await transfer(entry, signal))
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
  // nothing else tells of a file that stays here that it has gone
  if (entry.deletable || entry.keep) noteSent(entry.file, idIn(answer))
  const following = handOn(entry, answer)
  const struckOff = forget(entry)
  tellAccepted(entry, answer)
  outboxStore.tell({ accepted: [plain(entry), answer] })
  await struckOff
  if (!entry.keep) await deleteFileByPath(entry.file)
  // one that fails stays here, as any other
  if (following) await send(following).catch(() => {})
}
async function transfer(entry: Outgoing, signal?: AbortSignal) {
  const { url, server, file, mime, fields, accepted, unsure } = entry
  // written first: the page may be closed at any moment from here on
  await doubt(entry, true)
  try {
    if (!isMine(entry) || !allEntries.has(entry.id)) throw new RequestFailed(url, -1)
    const onProgress = (share: number) => (entry.share = share)
    return await upload({ url, server, file, mime, fields, accepted, onProgress, signal })
  } catch (failure) {
    // refused, or broken off on its way: this attempt has left nothing on the server
    if (whyNotSent(failure) || entry.share < 1) void doubt(entry, !!unsure)
    throw failure
  }
}
function doubt(entry: Outgoing, unsure: boolean) {
  entry.unsure = unsure
  return changed(entry)
}
/** Deleted while they were on their way: the server gets them all the same, and has to delete them too. */
const takenBack = new Map<string, (answer: UploadAnswer) => unknown>()
/**
 * Takes a file back that the user has deleted; it is not sent any more, and goes from the phone. `undo` deletes it on
 * the server when it was on its way already, and is given what the server answered.
 */
export async function takeBack(file: string, undo?: (answer: UploadAnswer) => unknown) {
  const entry = entryOf(file)
  if (entry?.state === 'sending') takenBack.set(entry.id, undo ?? (() => {}))
  else if (entry && undo) void undoLost(entry, undo)
  if (entry) await forget(entry)
  if (entry?.next) await deleteFileByPath(entry.next.file)
  if (!entry?.keep) await deleteFileByPath(file)
}

/** One whose answer got lost may be on the server all the same. */
async function undoLost(entry: Outgoing, undo: (answer: UploadAnswer) => unknown) {
  const there = await alreadyThere(entry).catch(() => undefined)
  if (there) await undo(there)
}

/** What the server has of a file that may have reached it before. Where it cannot say, twice is better than never. */
async function alreadyThere(entry: Outgoing) {
  if (!entry.unsure || !entry.listed || !isMine(entry)) return
  try {
    return await listedFile(entry.listed, entry.file)
  } catch (failure) {
    if (stopsAll(failure)) throw failure
  }
}
/** Hands what the server answered on to the files that wait for it. */
function handOn({ next, recordIn, url, server, owner, account: of }: Outgoing, answer: UploadAnswer) {
  const record = recordOpened(answer)
  for (const other of allEntries.values()) {
    if (!recordIn || !record || other.owner !== owner || other.account !== of) continue
    other.fields[recordIn] ||= record
    void changed(other)
  }
  if (!next) return
  const id = idIn(answer)
  // a file without an id has nothing that another could belong to
  if (!id) return void deleteFileByPath(next.file)
  const fields = { ...next.fields, [next.idAs]: id }
  return keepFile({ file: next.file, url: next.url ?? url, server, owner, accepted: 'unrefused', fields }, of)
}

type Listener = (entry: Outgoing, answer: UploadAnswer) => void
const listeners = new Set<Listener>()
/** Told about every accepted file of the user, also those that went up later by themselves, or from another page. */
export function onAccepted(tell: Listener) {
  listeners.add(tell)
  return () => void listeners.delete(tell)
}
const tellAccepted: Listener = (entry, answer) => void (isMine(entry) && listeners.forEach(tell => tell(entry, answer)))

export interface SendOptions {
  /** Gives up the file that is being sent and those behind it; they stay here. */
  signal?: AbortSignal
  /** Told about each file before it is sent. */
  step?: (entry: Outgoing) => void
  /** A file that does not go up holds back those behind it. */
  inOrder?: boolean
  /** A file that does not reach the server holds back none of those behind it. */
  tryEach?: boolean
  /** The others stay here. */
  only?: (entry: Outgoing) => boolean
  /** Told when the server cannot be reached; what is left then waits. */
  lost?: () => void
}
/**
 * Sends again what waits or has failed, one after the other: of one record, or of the user's all. Answers how many
 * still wait. Stops at the first that cannot reach the server, and when the user changes.
 */
export async function sendWaiting(owner?: string, how: SendOptions = {}) {
  const of = account()
  const left = () => [...allEntries.values()].filter(entry => entry.account === of && (!owner || entry.owner === owner))
  await inTurn(async () => {
    const isDue = (entry: Outgoing) => (owner || !entry.ahead || !entry.unsure) && (how.only?.(entry) ?? true)
    const due = left().filter(isDue)
    for (const entry of due) if (how.signal?.aborted || !isMine(entry) || !(await sendNext(entry, how))) break
  }, how.signal)
  return left().length
}
/** False when the run has to end here. */
async function sendNext(entry: Outgoing, how: SendOptions) {
  // a tap on "send again" and the return of the connection may come together
  const sending = underway.get(entry.id)
  if (sending) await Promise.race([sending.catch(() => {}), aborted(how.signal)])
  if (sending || !allEntries.has(entry.id)) return true
  // another file is just having the record opened that this one belongs to
  const opening = entry.recordIn && !entry.fields[entry.recordIn]
  if (opening && waitingFor(entry.owner).some(one => one.state === 'sending')) return true
  how.step?.(entry)
  try {
    await send(entry, how.signal)
    return true
  } catch (failure) {
    if (isLost(failure)) how.lost?.()
    if (isLost(failure) && how.tryEach) return true
    return !stopsAll(failure) && !how.inOrder
  }
}

/** What the user is told of a record whose files did not all go up: the network is blamed only where nothing else is. */
export const whyWaiting = (owner: string, network = '网络不稳定，请重新上传!') =>
  waitingFor(owner).find(entry => entry.reason)?.reason ?? network
