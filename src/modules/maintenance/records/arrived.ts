import { changeRows, listIn, type Rows, rowsWith } from '@/kit/list'
import { getWwcZywb } from '../sheets/requests'
import { type Kind, wording } from './kinds'
import type { ControlRecord } from './requests'
import { leaderSigned } from './signing'

// A new record whose answer got lost is looked for among those of its sheet.

/** The unsigned records of one kind on a task sheet. A new record that has arrived is among them until all have signed. */
export async function unsigned({ pageType }: Kind, rwdId: string): Promise<Rows<ControlRecord>> {
  const texts = listIn(await getWwcZywb(rwdId))
  return changeRows(texts, rows =>
    rows.flatMap(text => (text.pageType === pageType && text.id ? [{ id: text.id }] : [])),
  )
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
export async function unsignedLike(kind: Kind, rwdId: string, sent: ControlRecord): Promise<Rows<ControlRecord>> {
  const open = await unsigned(kind, rwdId)
  if ('refused' in open) return { refused: '' }
  const rows: ControlRecord[] = []
  for (const { id } of open.rows) {
    const record = await kind.toSign({ id })
    if (!record) return { refused: '' }
    const texts = wording(kind, record)
    if (kind.fields.filter(({ key }) => texts[key] !== sent[key]).length <= 2) rows.push({ ...record, id })
  }
  return { rows }
}
