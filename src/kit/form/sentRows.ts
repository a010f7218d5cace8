import type { Entry } from './entries'
import { isBlank, isRecord } from './compare'
import { named, namesIn, rowsIn, sentOf } from './rows'

// A row that the user has added may be on the server without an answer, and a colleague goes on in it. Such a row has no
// id in the form: it is known only by what it said when it went out.

/** The lists of the record to which the user has added rows, each with the rows that went out of it before. */
const listsAddedTo = (record: object, entries: readonly Entry[]) =>
  entries.flatMap(({ path, list, value }) => {
    const sent = sentOf(record).value[path[0]] ?? []
    return list && path.length === 1 ? [{ member: path[0], list, own: rowsIn(value), sent }] : []
  })

/**
 * What a colleague has filled in where the user had left his row empty belongs to that row: takes it into the `entries`. To
 * be called when `nameArrived` has named the rows of the record as it is `now`.
 */
export function takeWhatWasAdded(record: object, now: object, entries: readonly Entry[]) {
  for (const { member, list, own, sent } of listsAddedTo(record, entries))
    for (const [name, stored] of named(Reflect.get(now, member))) {
      const row = own[list.rows.indexOf(name)]
      const versions = sent.flatMap(([sentName, version]) => (sentName === name && isRecord(version) ? [version] : []))
      if (list.others.includes(name) || !versions.length || !isRecord(row) || !isRecord(stored)) continue
      // what he has emptied since he sent it stays empty, such as a signature, which the versions leave out
      const wasLeftEmpty = (key: string) => [row, ...versions].every(version => key in version && isBlank(version[key]))
      for (const key of Object.keys(stored)) if (wasLeftEmpty(key)) row[key] = stored[key]
    }
}

/**
 * Whether a row that went out is not there as it was sent, but another one is that did not stand beside it then: it may be
 * his, corrected by a colleague, and would be there twice.
 */
export const mayBeThereTwice = (record: object, now: object, entries: readonly Entry[]) =>
  listsAddedTo(record, entries).some(({ member, list, own, sent }) => {
    const there = namesIn(Reflect.get(now, member))
    const sentNames = sent.map(([name]) => name)
    const isLost = (name: string, at: number) =>
      isRecord(own[at]) && !list.others.includes(name) && !there.includes(name) && sentNames.includes(name)
    const isRemoved = (name: string) => list.others.includes(name) && !list.rows.includes(name)
    return list.rows.some(isLost) && there.some(name => !sentNames.includes(name) && !isRemoved(name))
  })
