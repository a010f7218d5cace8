import { serialize } from 'node:v8'
import { makeWorld, storedIn, touchedIn } from '../demo/world'
import { client } from './client'

// What a walk has changed on the stand-in servers, as texts: they are the same for two walks that have stored the same.

export interface Changes {
  /** The records that the servers have gained. */
  gained: string[]
  /** Those that they have lost. A record that was changed is lost as it was, and gained as it is. */
  lost: string[]
  /** How often each new id occurs: a file that hangs on the wrong record changes these figures. */
  links: number[]
}

/** Ids, and the numbers of papers. */
const generated = /\b(n-[a-z0-9]+-\d+|[A-Z]{2,3}\d{3,}|[0-9A-F]{30}\d{13}|[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12})\b/g
const times = /\d{4}-\d\d-\d\d([ T]\d\d:\d\d(:\d\d)?)?|\b1[5-9]\d{11}\b|\b20\d{12}\b/g
/** Without what is another one in each walk. */
const comparable = (text: string) => text.replace(generated, '#').replace(times, '@')

/** Any value as text: the same for two that hold the same. */
export const plain = (value: unknown) => JSON.stringify(value, (_, member) => asJson(member)) ?? ''
function asJson(value: unknown) {
  if (value instanceof Map || value instanceof Set) return [...value]
  if (value instanceof Uint8Array) return value.length
  if (!value || typeof value !== 'object' || Array.isArray(value)) return value
  // by their names: a record that was written over has its members in another order
  return Object.fromEntries(Object.entries(value).sort(([one], [other]) => (one < other ? -1 : 1)))
}

const isList = (value: unknown): value is Iterable<unknown> => Array.isArray(value) || value instanceof Map
/** A number that was given to a form and never used is no record. */
const isCounter = (text: string) => /^{"last":\d+}$/.test(text)
/** The records of a part of the world, each as a text of its own: a failure then shows the one that differs. */
function recordsOf(part: unknown): string[] {
  if (isList(part)) return [...part].map(plain).filter(text => !isCounter(text))
  if (!part || typeof part !== 'object' || !Object.values(part).some(isList)) return recordsOf([part])
  return Object.entries(part).flatMap(([name, value]) => recordsOf(value).map(text => `${name} ${text}`))
}

/** The records with which each part begins. */
let beginnings: string[][] | undefined
function changesOf(part: unknown, at: number) {
  beginnings ??= storedIn(makeWorld()).map(one => recordsOf(one).map(comparable))
  const lost = [...beginnings[at]]
  const gained = recordsOf(part).filter(text => {
    const same = lost.indexOf(comparable(text))
    if (same >= 0) lost.splice(same, 1)
    return same < 0
  })
  return { gained, lost }
}
/** Most parts are after a walk as they were after the last one: their changes are not looked for again. */
const lastSeen: { bytes: Buffer; changes: ReturnType<typeof changesOf> }[] = []
function rememberedChanges(part: unknown, at: number) {
  // nobody has asked for it: it is as it began
  if (!part) return { gained: [], lost: [] }
  const bytes = serialize(part)
  if (!lastSeen[at]?.bytes.equals(bytes)) lastSeen[at] = { bytes, changes: changesOf(part, at) }
  return lastSeen[at].changes
}

/** What has changed on the servers since their world began. */
export function changesOnServers(): Changes {
  const parts = touchedIn(client.world).map(rememberedChanges)
  const gained = parts.flatMap(part => part.gained)
  const counts = new Map<string, number>()
  for (const [id] of gained.flatMap(text => [...text.matchAll(generated)])) counts.set(id, (counts.get(id) ?? 0) + 1)
  return {
    gained: gained.map(comparable).sort(),
    lost: parts.flatMap(part => part.lost).sort(),
    links: [...counts.values()].sort((one, other) => one - other),
  }
}
