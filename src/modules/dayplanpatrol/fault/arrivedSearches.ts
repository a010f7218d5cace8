import { http } from '@/core/http'
import { dropArrived } from '@/kit/draft/keptDraft'
import { textOf } from '@/kit/form/fields'
import { type Findings, type OrderDetail, submitted } from './records'
import { towerString } from './sections'
import { detailOf } from './serverStore'

const drafts = 'faultPatrol_'

/** Searches that were submitted: their order is among the patrolled ones, which do not open the form. */
export const dropArrivedSearches = () =>
  dropArrived(drafts, async ({ name, entries = [] }) => {
    const id = name.slice(drafts.length)
    if (id.startsWith('offline_')) return false
    const { t } = await http<OrderDetail | undefined>({ ...detailOf(id), quiet: true })
    if (String(t?.status) !== submitted) return false
    const entered: Partial<Findings> = Object.assign({}, ...entries.map(({ values }) => values))
    const { towers, towerNoStr: _, ...texts } = entered
    const areThere = Object.entries(texts).every(([key, text]) => textOf(Reflect.get(t!, key)) === textOf(text))
    return areThere && (!towers || towerString(towers) === t?.towers)
  })
