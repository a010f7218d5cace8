import type { Outgoing } from './outbox'
import type { UploadAnswer } from './upload'

/** What one page of the client tells the others: that the entries have changed, and which file has arrived. */
export interface News {
  accepted?: [entry: Outgoing, answer: UploadAnswer]
}
/** Where the outbox lies, one entry at a time. All open pages of the client share it; tests put their own in. */
export interface OutboxStore {
  read(): Promise<Outgoing[]>
  /** Writes entries by their ids and strikes off those given as nothing: all of it, or none. */
  write(changes: Map<string, Outgoing | undefined>): Promise<void>
  /** Waits until no other page sends; it is this page's turn until it calls the answer, or is closed. */
  turn(): Promise<() => void>
  tell(news: News): void
  listen(hear: (news: News) => void): void
}

const table = 'entries'
let opened: Promise<IDBDatabase> | undefined
const open = () =>
  new Promise<IDBDatabase>((resolve, reject) => {
    const request = indexedDB.open('outbox')
    request.onupgradeneeded = () => request.result.createObjectStore(table, { keyPath: 'id' })
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error!)
  })
/** Ends with the transaction, not with its requests: only then does a full phone say so. */
async function transact<T>(mode: IDBTransactionMode, work: (entries: IDBObjectStore) => T) {
  try {
    const transaction = (await (opened ??= open())).transaction(table, mode, { durability: 'strict' })
    const result = work(transaction.objectStore(table))
    await new Promise((resolve, reject) => {
      transaction.oncomplete = resolve
      transaction.onabort = () => reject(transaction.error!)
    })
    return result
  } catch (failure) {
    // the browser closes the connection of a page that lay in the background for long
    opened = undefined
    throw failure
  }
}

let channel: BroadcastChannel | undefined
const pages = () => (channel ??= new BroadcastChannel('outbox'))

export const outboxStore: OutboxStore = {
  read: async () => (await transact('readonly', entries => entries.getAll())).result,
  write: changes =>
    transact('readwrite', entries => changes.forEach((entry, id) => (entry ? entries.put(entry) : entries.delete(id)))),
  turn: () =>
    new Promise(granted => {
      // a page without HTTPS has no locks, but neither has it a camera
      if (!navigator.locks) return granted(() => {})
      void navigator.locks.request('outbox', () => new Promise<void>(release => granted(release)))
    }),
  tell: news => pages().postMessage(news),
  listen: hear => void (pages().onmessage = ({ data }) => hear(data)),
}
