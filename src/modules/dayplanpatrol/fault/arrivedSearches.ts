import { closeOrder } from '@/domain/local/faults'
import { dropArrived } from '@/kit/draft/keptDraft'
import { textOf } from '@/kit/form/fields'
import { bare } from '@/kit/form/said'
import { type Findings, isSubmitted } from './records'
import { towerString } from './sections'
import { storedSearch } from './serverStore'

const drafts = 'faultPatrol_'

/** Searches that were submitted: their order is among the patrolled ones, which do not open the form. */
export const dropArrivedSearches = () =>
  dropArrived(drafts, async ({ name, entries = [] }) => {
    const id = name.slice(drafts.length)
    if (id.startsWith('offline_')) return false
    const stored = await storedSearch(id)
    if (!stored || !isSubmitted(stored)) return false
    await closeOrder(id).catch(() => {})
    const entered: Partial<Findings> = Object.fromEntries(entries.map(({ path, value }) => [path[0], value]))
    const areThere = (['faultFound', 'spotWeather', 'profile'] as const).every(
      key => !(key in entered) || bare(textOf(stored[key])) === bare(textOf(entered[key])),
    )
    return areThere && (!entered.towers || towerString(entered.towers) === stored.towers)
  })
