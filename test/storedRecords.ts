import { serialize } from 'node:v8'
import { makeWorld, storedIn, touchedIn } from '../demo/world'
import { client } from './client'

// What a road has left on the stand-in servers, in a form that two walks can be compared by.

/** Ids, the numbers of papers and times are other ones each time; everything else that was stored is compared. */
const generated = /\b(n-[a-z0-9]+-\d+|[A-Z]{2,3}\d{3,}|[0-9A-F]{30}\d{13}|[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12})\b/g
const times = /\d{4}-\d\d-\d\d([ T]\d\d:\d\d(:\d\d)?)?|\b1[5-9]\d{11}\b|\b20\d{12}\b/g
/** Members in the order of their names: what was written over has them in another. */
const sorted = (value: object) =>
  Object.fromEntries(Object.entries(value).sort(([one], [other]) => (one < other ? -1 : 1)))
function written(value: unknown) {
  if (value instanceof Map || value instanceof Set) return [...value]
  if (value instanceof Uint8Array) return value.length
  return value && typeof value === 'object' && !Array.isArray(value) ? sorted(value) : value
}
/** Any value as text: the same for two that hold the same. */
export const plain = (value: unknown) => JSON.stringify(value, (_, member) => written(member)) ?? ''
/** A number that was given to a form and never used is no record. */
const isCounter = (text: string) => /^{"last":\d+}$/.test(text)
const isList = (value: unknown): value is Iterable<unknown> => Array.isArray(value) || value instanceof Map
/** Each record by itself, so that a failure shows the one that differs. */
function entriesOf(part: unknown): string[] {
  if (isList(part)) return [...part].map(plain).filter(text => !isCounter(text))
  if (!part || typeof part !== 'object' || !Object.values(part).some(isList)) return entriesOf([part])
  return Object.entries(part).flatMap(([name, value]) => entriesOf(value).map(text => `${name} ${text}`))
}
/** Without what is another one each time. */
const comparable = (text: string) => text.replace(generated, '#').replace(times, '@')
/** What each part of the servers begins with. */
let beginnings: string[][] | undefined
/** What has come into a part since the beginning, and what has gone. */
function changes(part: unknown, at: number) {
  beginnings ??= storedIn(makeWorld()).map(one => entriesOf(one).map(comparable))
  const gone = [...beginnings[at]]
  const made = entriesOf(part).filter(text => {
    const same = gone.indexOf(comparable(text))
    if (same >= 0) gone.splice(same, 1)
    return same < 0
  })
  return { made, gone }
}
/** Most parts are after a road as they were after the last one: they are not read again. */
const lastSeen: { bytes: Buffer; found: ReturnType<typeof changes> }[] = []
function changesOnce(part: unknown, at: number) {
  if (!part) return { made: [], gone: [] }
  const bytes = serialize(part)
  if (!lastSeen[at]?.bytes.equals(bytes)) lastSeen[at] = { bytes, found: changes(part, at) }
  return lastSeen[at].found
}
/** What the servers have got since the beginning, what they have lost, and how often each new id stands there. */
export function stored() {
  const found = touchedIn(client.world).map(changesOnce)
  const made = found.flatMap(part => part.made)
  const counts = new Map<string, number>()
  for (const [id] of made.flatMap(text => [...text.matchAll(generated)])) counts.set(id, (counts.get(id) ?? 0) + 1)
  return {
    come: made.map(comparable).sort(),
    gone: found.flatMap(part => part.gone).sort(),
    links: [...counts.values()].sort((one, other) => one - other),
  }
}
