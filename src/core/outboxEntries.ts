import { reactive } from 'vue'
import { account } from './context'
import { alert } from './feedback'
import { locals, storedList } from './locals'
import { type NewOutgoing, type Outgoing, outboxStore } from './outboxStore'
import { previewOf } from '@/plugins/files'

// Writes down the files that wait to be sent; `outbox.ts` sends them. An entry is one such file here, and a page one
// open tab of the client.

declare module './locals' {
  interface Stored {
    sentFiles: FinishedFile[]
    /** New entries, until the store has them: the phone may end the client before it has written them. */
    newFiles: Outgoing[]
  }
}
/** What has become of a file of this phone. */
interface FinishedFile {
  file: string
  /** The record that it was sent for. */
  owner: string
  /** The id that the server has given it. */
  id?: string
  /** The user has deleted it after the server had refused it. */
  deleted?: boolean
}

/** The entries of all users, oldest first. */
export const allEntries = reactive(new Map<string, Outgoing>())
export const isMine = (entry: Outgoing) => entry.account === account()
export const outbox = {
  /** The entries of the user who is logged in. */
  get entries(): Outgoing[] {
    return [...allEntries.values()].filter(isMine)
  },
}
export const waitingFor = (owner: string) => outbox.entries.filter(entry => entry.owner === owner)
/** The entry of a file. The photo of a flight may wait for several records: `owner` says which of them is meant. */
export const entryOf = (file: string, owner?: string) =>
  outbox.entries.find(entry => entry.file === file && (!owner || entry.owner === owner))

/** The ids of the entries that this page has made, changed or removed, and not written into the store yet. */
const unwritten = new Set<string>()
let lastAccess: Promise<unknown> = Promise.resolve()
/** The store is read and written one after the other, so that nothing read is older than what was written. */
function inOrder<T>(work: () => Promise<T>) {
  const access = lastAccess.then(work, work)
  lastAccess = access
  return access
}
/** A copy that the store and other pages can take: they refuse what Vue has made reactive. */
export const plain = <T>(value: T): T => value && JSON.parse(JSON.stringify(value))

/**
 * Writes what this page has changed into the store. False on a full phone: the entries then stay in the page, and are
 * sent from there.
 */
export const writeOutbox = () =>
  inOrder(async () => {
    // a removed entry is undefined here, and the store deletes it
    const changes = new Map([...unwritten].map(id => [id, plain(allEntries.get(id))]))
    if (!changes.size) return true
    unwritten.clear()
    try {
      // the first try may meet a connection that was closed in the background
      await outboxStore.write(changes).catch(() => outboxStore.write(changes))
    } catch {
      for (const id of changes.keys()) unwritten.add(id)
      return false
    }
    const noted = storedList('newFiles')
    if (noted.length) noteNew(noted.filter(({ id }) => !changes.has(id)))
    // the client's other pages read the entries again
    outboxStore.tell({})
    return true
  })
/** Writes an entry that has changed or gone. Those that change in one go are written in one transaction. */
export function writeEntry({ id }: Outgoing) {
  unwritten.add(id)
  return writeOutbox()
}
/** Removes the entry; its file stays on the phone. */
export function forget(entry: Outgoing) {
  allEntries.delete(entry.id)
  return writeEntry(entry)
}

/**
 * Reads what the client's other pages have written. Entries that this page has changed and not written stay as they
 * are.
 */
export const refresh = () =>
  inOrder(async () => {
    const stored = await outboxStore.read()
    const storedIds = new Set(stored.map(entry => entry.id))
    for (const id of allEntries.keys()) {
      if (!storedIds.has(id) && !unwritten.has(id)) allEntries.delete(id)
    }
    for (const entry of stored.filter(({ id }) => !unwritten.has(id))) {
      const known = allEntries.get(entry.id)
      if (!known) allEntries.set(entry.id, { ...entry, state: 'waiting', share: 0 })
      else if (known.state !== 'sending') {
        const { fields, unsure, ahead } = entry
        Object.assign(known, { fields, unsure, ahead })
      }
    }
  }).catch(failure => console.warn('outbox not read', failure))

/** Drops what this page holds and reads the store afresh, with the entries that the last start could not write there. */
export async function reloadEntries() {
  allEntries.clear()
  unwritten.clear()
  await refresh()
  for (const entry of storedList('newFiles')) {
    // it may have been written and sent all the same
    const isGone = finished(entry.file, entry.owner) || !(await previewOf(entry.file))
    unwritten.add(entry.id)
    if (!isGone && !allEntries.has(entry.id)) allEntries.set(entry.id, { ...entry, state: 'waiting', share: 0 })
  }
  await writeOutbox()
}
/**
 * A file leaves its draft for the outbox, whose store is written later: until then the new entry is noted where that is
 * done at once.
 */
function noteNew(entries: Outgoing[]) {
  try {
    if (entries.length) locals.setObject('newFiles', entries)
    else locals.remove('newFiles')
  } catch {
    // the phone is full: this page alone has the entry
  }
}

/** Ids sort by the time at which the files were written down, and no two pages make the same. */
const page = Math.random().toString(36).slice(2, 8)
let count = 0
const newId = () => `${Date.now()}-${String(++count).padStart(6, '0')}-${page}`

/** Writes a file down without sending it yet: `sendWaiting` sends it, or the next return of the connection. */
export function keepFile(what: NewOutgoing, sender = account()): Outgoing {
  const known = waitingFor(what.owner).find(entry => entry.file === what.file)
  if (known) {
    const { recordIn, fields } = known
    const mayHaveArrived = known.state === 'sending' || known.unsure
    if (!mayHaveArrived) {
      // the user may have corrected the record since: a photo of tower 003 now belongs to 012. Of the old fields only
      // the id of the record that the server has opened is kept, in the field that `recordIn` names
      const corrected = { ...what.fields }
      if (recordIn && fields[recordIn]) corrected[recordIn] = fields[recordIn]
      known.fields = corrected
    }
    // `ahead` can only end: once the record has arrived, its files are handed over again, now with `ahead` false
    if (known.ahead) known.ahead = what.ahead
    void writeEntry(known)
    return known
  }
  const id = newId()
  allEntries.set(id, { ...what, accepted: what.accepted ?? 'id', id, account: sender, state: 'waiting', share: 0 })
  const entry = allEntries.get(id)!
  noteNew([...storedList('newFiles'), plain(entry)])
  void writeEntry(entry).then(isWritten => {
    if (isWritten) return
    void alert('存储空间不足', '手机存储空间不足，文件上传完成前请不要关闭应用，并尽快清理手机。')
  })
  return entry
}

/** Removes an entry, if there is one, and leaves its file; false when that may have reached the server already. */
export function letGo(entry?: Outgoing) {
  if (!entry) return true
  if (entry.state === 'sending' || entry.unsure) return false
  void forget(entry)
  return true
}

/** What is noted of a file that has no entry any more. `owner` says for which record, as with `entryOf`. */
export const finished = (file: string, owner?: string) =>
  storedList('sentFiles').findLast(note => note.file === file && (!owner || note.owner === owner))
/** Notes a file for `finished`. Only drafts ask, each for its own few files: the latest 200 are enough. */
export function noteFinished(note: FinishedFile) {
  try {
    locals.setObject('sentFiles', [...storedList('sentFiles').slice(-199), note])
  } catch {
    // the phone's store is full: the file has arrived or gone all the same
  }
}
