import { alert, choose } from '@/core/feedback'
import type { Fields } from './again'
import { type Entry, recordAt } from './entries'
import { type Field, fullLabel, itemsOf, shownText, textOf } from './fields'
import { bare, isBlank, isRecord } from './compare'
import { haveSameId, named, rowsIn } from './rows'

/** A field that the user has filled, and a colleague too since he has read it. */
interface Conflict {
  entry: Entry
  field: Field<any>
  /** The record, or the row in it, as the colleague has left it. */
  now: Record<string, unknown>
}
const theirsOf = ({ field, now }: Conflict) => textOf(now[field.key])
const ownOf = ({ entry }: Conflict) => textOf(entry.value)

/** Whether two values say the same: a server may store 12 as "12.00", and a day with its midnight. */
function isSame(one: string, other: string, { type, date }: Field<any>) {
  if (bare(one) === bare(other)) return true
  if (type === 'area' || !one || !other) return false
  return date ? one.startsWith(other) || other.startsWith(one) : Number(one) === Number(other)
}
const fieldOf = (key: string | undefined, fields: readonly Field<any>[]) =>
  fields.flatMap(field => [field, ...(field.rows?.fields ?? [])]).find(field => field.key === key)

/** The value of the field in each of these records, as the form shows it. */
async function shownIn(field: Field<any>, ...records: object[]) {
  const items = await itemsOf(field).catch(() => undefined)
  return records.map(record => `${shownText(field, record, items) || '空'}${field.unit ?? ''}`)
}
/** What was entered in the same go: a choice and its label. */
const enteredWith = ({ at }: Entry, entries: readonly Entry[]) =>
  Object.fromEntries(entries.filter(other => other.at === at).map(({ path, value }) => [path.at(-1), value]))
/**
 * Tells what the user had filled into rows that colleagues have rewritten or removed since: he would have to enter it once
 * more. False when there is nothing of that kind.
 */
export async function tellNotKept(missing: readonly Entry[], fieldsOf: Fields = () => []) {
  if (!missing.length) return false
  const fields = fieldsOf()
  const lines = missing.map(async entry => {
    const field = fieldOf(entry.field, fields)
    if (!field || field.rows || entry.path.at(-1) !== field.key || isBlank(entry.value)) return []
    return [`${fullLabel(field)}：${await shownIn(field, enteredWith(entry, missing))}`]
  })
  const text = (await Promise.all(lines)).flat().join('\n')
  if (text) void alert('提示', `同事已改写或删除您填写过的行，以下内容没有保留：\n${text}\n请核对后重新提交。`)
  return !!text
}

/** Also notes in each entry what has been found there now, so that nobody is asked of the same twice. */
function conflictsIn(now: object, entries: readonly Entry[], fields: readonly Field<any>[]) {
  return entries.flatMap((entry): Conflict[] => {
    const { seen, path } = entry
    const field = fieldOf(entry.field, fields)
    const record = recordAt(now, path)
    if (!seen || !field || !record || path.at(-1) !== field.key) return []
    const conflict = { entry, field, now: record }
    const [theirs, own] = [theirsOf(conflict), ownOf(conflict)]
    entry.seen = [...seen, theirs, own]
    const isKnown = isBlank(theirs) || [...seen, own].some(text => isSame(text, theirs, field))
    if (isKnown) return []
    // what went out had arrived without an answer, and the colleague has added to it. Only its end counts: "不正常" holds
    // "正常" too
    const isContinued =
      field.type === 'area' && !!bare(own) && seen.at(-1) === own && bare(theirs).startsWith(bare(own))
    if (!isContinued) return [conflict]
    entry.value = theirs
    return []
  })
}

const decided = [{ text: '保留我填写的' }, { text: '采用修改后的' }]
/** One question for all values. False when the user goes back to the form. */
async function settleValues(conflicts: readonly Conflict[], entries: Entry[]) {
  async function line({ field, now, entry }: Conflict) {
    const [theirs, own] = await shownIn(field, now, enteredWith(entry, entries))
    return `${fullLabel(field)}：${theirs}（您填写：${own}）`
  }
  const lines = await Promise.all(conflicts.map(line))
  const chosen = await choose(`该记录已修改：\n${lines.join('\n')}`, decided, '返回填写')
  if (chosen === 1) for (const { entry, field } of conflicts) leaveToColleague(entry, field, entries)
  return chosen !== undefined
}
/** With his line goes the tower that the user has chosen on another one. */
function leaveToColleague(entry: Entry, { empties = [] }: Field<any>, entries: Entry[]) {
  const holder = ({ path }: Entry) => path.slice(0, -1).join()
  const belongs = (one: Entry) => holder(one) === holder(entry) && !!one.field && empties.includes(one.field)
  for (const other of entries.filter(one => one.at === entry.at || belongs(one)))
    entries.splice(entries.indexOf(other), 1)
}
/** False when the user goes back to his own text. */
async function settleText(conflict: Conflict) {
  const { field, entry } = conflict
  const [theirs, own] = [theirsOf(conflict), ownOf(conflict)]
  const choices = [{ text: '两段都保留' }, { text: '只保留我填写的' }]
  const chosen = await choose(`“${fullLabel(field)}”已改写为：${theirs}`, choices, '返回填写')
  if (chosen === 0) entry.value = `${theirs}\n${own}`
  entry.seen!.push(textOf(entry.value))
  return chosen !== undefined
}

/** A colleague has corrected rows that the user has removed: asks whether they stay. False when he goes back to the form. */
async function settleRemoved(now: object, { path, value, list }: Entry, fields: readonly Field<any>[]) {
  const inRow = fieldOf(path.at(-1), fields)?.rows?.fields ?? []
  const there = new Map(named(recordAt(now, path)?.[path.at(-1)!]))
  const corrected = (list?.removed ?? []).flatMap(removal => {
    const [name, ...versions] = removal
    const row = there.get(name)
    // he may have added it again
    if (!isRecord(row) || list!.rows.includes(name) || rowsIn(value).some(own => haveSameId(own, row))) return []
    const isKnown = (field: Field<any>) =>
      versions.some(one => isRecord(one) && isSame(textOf(one[field.key]), textOf(row[field.key]), field))
    const changed = inRow.filter(field => !isKnown(field))
    return changed.length ? [{ removal, row, changed }] : []
  })
  if (!corrected.length) return undefined
  const lines = corrected.flatMap(({ row, changed }) =>
    changed.map(async field => `${fullLabel(field)}：${await shownIn(field, row)}`),
  )
  const title = `同事已修改您删除的内容：\n${(await Promise.all(lines)).join('\n')}`
  const chosen = await choose(title, [{ text: '仍要删除' }, { text: '保留' }], '返回填写')
  // a row that stays counts as the colleague's; of one that goes he has read the latest
  for (const { removal, row } of corrected)
    if (chosen !== 1) removal.push(row)
    else {
      list!.others = list!.others.filter(name => name !== removal[0])
      list!.removed = list!.removed!.filter(one => one !== removal)
    }
  return chosen !== undefined
}

/**
 * Where a colleague has changed what the user has changed too, he reads both, and says which holds: takes that into the
 * `entries`. Returns whether he was asked; nothing when he goes back to the form.
 */
export async function settleConflicts(now: object, entries: Entry[], fields: readonly Field<any>[]) {
  const conflicts = conflictsIn(now, entries, fields)
  let isAsked = conflicts.length > 0
  for (const entry of entries) {
    const isSettled = await settleRemoved(now, entry, fields)
    if (isSettled === false) return undefined
    isAsked ||= !!isSettled
  }
  const isText = ({ field }: Conflict) => field.type === 'area'
  for (const conflict of conflicts.filter(isText)) if (!(await settleText(conflict))) return undefined
  const values = conflicts.filter(conflict => !isText(conflict))
  if (values.length && !(await settleValues(values, entries))) return undefined
  return isAsked
}
