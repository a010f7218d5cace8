import { asList } from '@/core/locals'
import { listIn, type Rows, rowsWith } from '@/kit/draft/lookUps'
import { textOf } from '@/kit/form/fields'
import { type Time, timeText } from '../sheet'
import { getWwcZywb } from '../sheets/requests'
import type { Kind } from './kinds'
import type { ControlRecord } from './requests'
import { leaderSigned } from './signing'

// A new record whose answer got lost is looked for among those of its sheet.

/** What a record says in the fields of its form, as texts that can be kept and compared. */
export const wording = ({ fields }: Kind, record: ControlRecord): ControlRecord =>
  Object.fromEntries(
    fields.map(({ key, date }) => [key, date ? timeText(record[key] as Time) : textOf(record[key]).trim()]),
  )
/**
 * Asked before a change to what members have signed: they may do so before their leader, whose signature alone closes
 * the record. Their signatures stay, so they have to hear of it.
 */
export function changedUnderSignature(kind: Kind, stored: ControlRecord, now: ControlRecord) {
  const names = asList(stored[kind.signatures]).map(({ name }) => name)
  const [before, after] = [wording(kind, stored), wording(kind, now)]
  const isChanged = kind.fields.some(({ key }) => before[key] && before[key] !== after[key])
  return names.length && isChanged ? `${names.join('、')}已签名，修改后请通知其重新核对，是否保存？` : undefined
}

/** The unsigned records of one kind on a task sheet. A new record that has arrived is among them until all have signed. */
export async function unsigned({ pageType }: Kind, rwdId: string): Promise<Rows<ControlRecord>> {
  const texts = listIn(await getWwcZywb(rwdId))
  if ('refused' in texts) return texts
  return { rows: texts.rows.flatMap(text => (text.pageType === pageType && text.id ? [{ id: text.id }] : [])) }
}
/** The record with that id. Once all have signed it, it is on no list, and is asked for by itself. */
export async function arrivedAs(kind: Kind, rwdId: string, id: string): Promise<Rows<ControlRecord>> {
  const found = rowsWith(await unsigned(kind, rwdId), { id })
  if ('refused' in found || found.rows.length) return found
  const record = await kind.toSign({ id })
  return { rows: record && leaderSigned(kind, record) ? [{ ...record, id }] : [] }
}
/**
 * Those unsigned records that read like the one that was sent; `sent` is the `wording` of that one. A colleague may have
 * corrected a text or two since. The record of another tower differs in more: in the tower, and in both its times.
 */
export async function unsignedLike(
  kind: Kind,
  rwdId: string,
  sent: ControlRecord | string,
): Promise<Rows<ControlRecord>> {
  const open = await unsigned(kind, rwdId)
  // an earlier release has noted all texts as one
  if ('refused' in open || typeof sent === 'string') return { refused: '' }
  const rows: ControlRecord[] = []
  for (const { id } of open.rows) {
    const record = await kind.toSign({ id })
    if (!record) return { refused: '' }
    const texts = wording(kind, record)
    if (kind.fields.filter(({ key }) => texts[key] !== sent[key]).length <= 2) rows.push({ ...record, id })
  }
  return { rows }
}
