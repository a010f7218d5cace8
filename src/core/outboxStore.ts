import { browserStore } from './browserStore'
import type { Params, Request } from './http'
import type { Accepted, Upload, UploadAnswer } from './upload'

/** A file on its way to a server, as a form or a list hands it over. */
export interface NewOutgoing extends Pick<Upload, 'file' | 'url' | 'server' | 'mime'> {
  fields: Params
  /** The record the file belongs to, by its id. */
  owner: string
  /** What the server's yes looks like; else the new file's id. */
  accepted?: Accepted
  /** The file is the user's own (a document, a flight's photo): it is sent, and never deleted. */
  keep?: boolean
  /**
   * Follows once this file is there, with the id that the server gave it in the field `idAs`: the cover of a clip. It
   * goes to the same address, unless it has its own.
   */
  next?: { file: string; fields: Params; idAs: string; url?: string }
  /** The first accepted file of this owner has a record opened for all; its id goes into this field of the others. */
  recordIn?: string
  /** A request whose answer names the files that the record has: it tells whether one came whose answer got lost. */
  listed?: Request
  /**
   * It goes up before its record is saved. When its answer gets lost, no request can tell yet whether it has arrived: it
   * then waits until the record is there, or until the user taps "send again".
   */
  ahead?: boolean
  /** The user may delete it after it has gone up: `idOfSent` knows its id then, also when its form was closed. */
  deletable?: boolean
}
export interface Outgoing extends NewOutgoing {
  id: string
  /** Only this user sees and sends it, and only on this deployment. */
  account: string
  /** It has set out, and no answer came back: the server may have it. */
  unsure?: boolean
  /** Why it was not taken the last time; a lost connection is no reason. */
  reason?: string
  /** The reason lies with this file, which may never be taken: the user may delete it. */
  refused?: boolean
  state: 'waiting' | 'sending' | 'failed'
  /** How much of it has gone up, from 0 to 1. */
  share: number
}

/** What one page of the client tells the others: that entries have changed, or that a file has been accepted. */
interface News {
  accepted?: [entry: Outgoing, answer: UploadAnswer]
}
/** Where the outbox lies, one entry at a time. All open pages of the client share it; tests put their own in. */
export interface OutboxStore {
  read(): Promise<Outgoing[]>
  /** Writes entries by their ids and strikes off those given as nothing: all of it, or none. */
  write(changes: Map<string, Outgoing | undefined>): Promise<void>
  /** Waits until no other page sends. It is then this page's turn, until it calls what was answered, or is closed. */
  turn(): Promise<() => void>
  tell(news: News): void
  listen(hear: (news: News) => void): void
}

const transact = browserStore('outbox', 'entries', 'id', 'strict')

let channel: BroadcastChannel | undefined
function otherPages() {
  channel ??= new BroadcastChannel('outbox')
  return channel
}

export const outboxStore: OutboxStore = {
  read: async () => (await transact('readonly', entries => entries.getAll())).result,
  write: changes =>
    transact('readwrite', entries => {
      for (const [id, entry] of changes) {
        if (entry) entries.put(entry)
        else entries.delete(id)
      }
    }),
  turn: () =>
    new Promise(granted => {
      // a page without HTTPS has no locks, but neither has it a camera
      if (!navigator.locks) return granted(() => {})
      void navigator.locks.request('outbox', () => new Promise<void>(release => granted(release)))
    }),
  tell: news => otherPages().postMessage(news),
  listen(hear) {
    otherPages().onmessage = ({ data }) => hear(data)
  },
}
