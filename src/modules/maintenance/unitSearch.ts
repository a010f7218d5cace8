import { context } from '@/core/context'
import { http, type Params } from '@/core/http'
import { asList } from '@/core/locals'
import { listFilter } from '@/kit/filter/listFilter'
import { askedAhead } from '@/kit/load'
import type { Conditions } from './assumed'

/**
 * The search of the lists of sheets and of control cards. A user sees his own unit's; the administrator, and whoever has
 * no unit, may choose one.
 */
export function unitSearch(conditions: { url: string; params?: Params; timeout: number }) {
  const { id, office } = context.user
  const station = (id !== '1' && office?.id) || ''
  const choices = askedAhead(async () => {
    const params = { station, ...conditions.params }
    return (await http<Conditions>({ method: 'post', ...conditions, params })).t
  })
  const units = async () => asList((await choices())?.unitList).map(unit => ({ value: unit.id, label: unit.name }))

  let searched = false
  const filter = listFilter(
    [
      { key: 'startCreateStr', label: '创建时间从', date: { kind: 'second' } },
      { key: 'endCreateStr', label: '创建时间至', date: { kind: 'second' } },
      ...(station ? [] : [{ key: 'groupUnit', label: '单位', offers: units }]),
    ],
    {
      search() {
        searched = true
      },
      resetSearches: true,
    },
  )
  return {
    filter,
    /** What narrows a page: the unit alone, until the user has searched. */
    params: (chosen: Params): Params =>
      searched ? { ...chosen, userId: id, station: station || chosen.groupUnit } : { station: station || undefined },
  }
}
