import { alert, loading, showToastTop } from '@/core/feedback'
import { unlessLost } from '@/kit/load/unlessLost'
import { noteOf } from './entries'
import { type Field, fullLabel, rowsOf, textOf, visible } from './fields'
import { isBlank, sortedJson } from './compare'

/*
 * Colleagues may have changed a record since the user opened it. He reads that first, right before
 *
 *     he decides on a record that a page shows    showsTheSame
 *     he signs or submits a form of `fields`      renewsFormAsShown
 *     the same, where something else is shown     renewsAsShown
 *     he saves a record that is judged            keepsVerdict
 *     he deletes a record                         isSafeToDelete
 *
 * Whoever only saves his corrections need not read theirs: `renew` keeps both, and asks where both have changed the same.
 */

/**
 * To be called right before a decision is sent, as the user decides on what he has seen. `reload` reads the record
 * again into the page, and returns false where the server did not give it, or 'told' where the user knows why already.
 * If a colleague has corrected what the page `shows`, this returns false too: the user is told, by the labels of the
 * `fields` among it, and decides anew.
 */
export async function showsTheSame(
  shows: () => unknown,
  reload: () => Promise<unknown>,
  fields: readonly Pick<Field<any>, 'key' | 'label' | 'of'>[] = [],
) {
  const seen = JSON.stringify(shows())
  const read = await reload()
  if (read === false) showToastTop('未能读取最新记录，请重试')
  if (read === false || read === 'told') return false
  if (JSON.stringify(shows()) === seen) return true
  const [before, now] = [JSON.parse(seen), shows() as Record<string, unknown>]
  const changed = fields.filter(({ key }) => sortedJson(before[key]) !== sortedJson(now[key])).map(fullLabel)
  void alert('提示', `该记录刚被修改${changed.length ? `（${changed.join('、')}）` : ''}，请核对后重新提交`)
  return false
}

/**
 * For a record that the user signs or submits, so that it stands in his name: runs `renewal`, which calls `renew`. Returns
 * false also if colleagues have changed what the page `shows`: he is told, as by `showsTheSame`, and reads it first.
 */
export const renewsAsShown = (
  shows: () => unknown,
  renewal: () => Promise<boolean>,
  fields?: readonly Pick<Field<any>, 'key' | 'label' | 'of'>[],
) => showsTheSame(shows, async () => (await renewal()) || 'told', fields)

/** What a page shows of a record by these fields, without what follows from them. */
function readBy(fields: readonly Field<any>[], record: Record<string, unknown>): Record<string, unknown> {
  function read(field: Field<any>) {
    const { key, labelKey = key, rows } = field
    if (rows) return rowsOf(field, record).map(row => readBy(rows.fields, row))
    const value = record[key]
    return textOf(Array.isArray(value) || isBlank(value) ? record[labelKey] : value)
  }
  const filled = visible(fields, record).filter(({ computed }) => !computed)
  return Object.fromEntries(filled.map(field => [field.key, read(field)]))
}
/** `renewsAsShown` for a form of these fields. Of those that the user has filled, `renew` has asked him already. */
export function renewsFormAsShown(record: object, fields: readonly Field<any>[], renewal: () => Promise<boolean>) {
  const compared = fields.filter(({ key }) => !noteOf(record, key)?.seen)
  return renewsAsShown(() => readBy(compared, record as Record<string, unknown>), renewal, compared)
}

/**
 * To be called before a record is deleted, as colleagues add their work and photos to it: what they have added since it was
 * opened is shown first. `read` reads the record again, and `shows` what the page has of it. A form takes that over by
 * `show`.
 */
export async function isSafeToDelete(
  shows: () => unknown,
  read: () => Promise<unknown>,
  show?: () => Promise<unknown>,
) {
  const seen = JSON.stringify(shows())
  await unlessLost(loading(read))
  if (JSON.stringify(shows()) === seen) return true
  if (show) await loading(show)
  void alert('提示', '该记录刚被修改，没有删除，请核对。')
  return false
}

/**
 * For a record that is judged: runs `renewal`, which calls `renew`. Returns false if `renewal` does, and also if the
 * verdict has changed by that: the user looks at it first, and taps again.
 */
export async function keepsVerdict(verdict: () => string | undefined, renewal: () => Promise<boolean>) {
  const seen = verdict()
  if (!(await renewal())) return false
  const isAsSeen = verdict() === seen
  if (!isAsSeen) showToastTop('判定结果有变化，请核对后重新提交')
  return isAsSeen
}
