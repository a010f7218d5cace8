import { http } from '@/core/http'
import { draftsNamed, dropDraft } from '@/kit/draft/keptDraft'
import type { Findings, OrderDetail } from './records'
import { towerString } from './sections'

const drafts = 'faultPatrol_'

/**
 * Searches that were submitted, whose answer got lost, and whose form has been closed since, with the client: their order
 * is among the patrolled ones, and no row opens the form any more. What the server has just so need not wait on the phone.
 */
export async function dropArrivedSearches() {
  for (const { name, entries = [], photos = [] } of draftsNamed(drafts)) {
    const id = name.slice(drafts.length)
    if (id.startsWith('offline_') || photos.some(photo => !photo.sent)) continue
    const request = { method: 'get', url: '/faultPatrol/getDetail', params: { id }, headers: { Accept: '*' } } as const
    const { t } = await http<OrderDetail | undefined>({ ...request, quiet: true })
    if (String(t?.status) !== '3') continue
    const {
      towers,
      towerNoStr: _,
      ...entered
    }: Partial<Findings> = Object.assign({}, ...entries.map(one => one.values))
    const stored = { ...t } as Record<string, unknown>
    const isThere = Object.entries(entered).every(([member, value]) => String(stored[member] ?? '') === String(value))
    if (isThere && (!towers || towerString(towers) === t?.towers)) await dropDraft(name)
  }
}
