/**
 * Records and lists that are kept as JSON. Each key is declared once, beside the code that writes it; a key that holds
 * an id is a pattern:
 *
 *     declare module '@/core/locals' { interface Stored { [key: `${string}_chat`]: Conversation[] } }
 */
export interface Stored {}
/** The keys that are kept as {value}, with the type of that value: for `setting` and `saveSetting`. */
export interface Settings {}
/** The keys that hold plain text: for `locals.get` and `locals.set`. */
export interface StoredTexts {}

export type StoredKey = keyof Stored | keyof Settings | keyof StoredTexts
/** What a key reads as: any member of a record may be missing, and a list is read with `storedList`. */
type Found<T> = T extends readonly unknown[] ? unknown : Partial<T>
type ListKey = keyof { [K in keyof Stored as Stored[K] extends readonly unknown[] ? K : never]: true }

/** An absent key, an empty one and one that holds rubbish all read as an empty record. */
function read(key: string) {
  try {
    return JSON.parse(localStorage.getItem(key) || '{}') ?? {}
  } catch {
    return {}
  }
}
/** A write as `lateWrites.ts` copies it: what the key holds since `at`. Without a text the key was removed. */
export interface LateWrite {
  key: string
  text?: string
  at: number
}
/**
 * Holds the time of the latest write, and is stored with it: after a start it tells which writes the browser had lost.
 */
const stampKey = 'written'
export const writtenAtStart = Number(localStorage.getItem(stampKey))
/** The writes that `lateWrites.ts` has not copied yet; it listens to `tell`. */
export const lateWrites = {
  all: new Map<string, LateWrite>(),
  tell: () => {},
  /** Each stamp is later than the one before, also within one millisecond. */
  stamp(at = Date.now()) {
    const next = Math.max(at, Number(localStorage.getItem(stampKey)) + 1)
    localStorage.setItem(stampKey, String(next))
    return next
  },
}
/** Writing to a full store throws; what was stored before stays. */
export function hold(key: string, text?: string) {
  if (text === undefined) localStorage.removeItem(key)
  else localStorage.setItem(key, text)
}
function put(key: string, text?: string) {
  hold(key, text)
  lateWrites.all.set(key, { key, text, at: lateWrites.stamp() })
  lateWrites.tell()
}
const write = (key: string, value: unknown) => put(key, JSON.stringify(value))

/** The small persistent state of the client, kept across restarts. */
export const locals = {
  set: <K extends keyof StoredTexts>(key: K, value: StoredTexts[K]) => put(key, value),
  get: (key: keyof StoredTexts, defaultValue = '') => localStorage.getItem(key) || defaultValue,
  setObject: <K extends keyof Stored>(key: K, value: Stored[K]) => write(key, value),
  getObject: <K extends keyof Stored>(key: K): Found<Stored[K]> => read(key),
  /** Leaves an empty record under the key. */
  empty: (key: StoredKey) => write(key, {}),
  remove: (key: StoredKey) => put(key),
  clear: () => localStorage.clear(),
  length: () => localStorage.length,
}

/** A setting that is not set, or was emptied at logout, has no value. */
export const setting = <K extends keyof Settings>(key: K): Settings[K] | undefined => read(key).value
export const saveSetting = <K extends keyof Settings>(key: K, value: Settings[K] | undefined) => write(key, { value })
/** The list itself, or an empty one in place of anything that is none. */
export const asList = <T>(value: readonly T[] | null | undefined): T[] => (Array.isArray(value) ? value : [])
/** A list kept under a key; anything else that is found there reads as an empty one. */
export const storedList = <K extends ListKey & keyof Stored>(key: K) => asList(read(key)) as Stored[K]
