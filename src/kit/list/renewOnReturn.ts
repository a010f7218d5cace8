import { onShown } from '@/core/screens'
import type { PagedListOf } from './pagedList'

/** Answers a function to call before a screen opens that may change the rows: back here, they are asked for again. */
export function renewOnReturn(list: Pick<PagedListOf<unknown>, 'renew'>) {
  let due = false
  onShown(() => {
    if (due) void list.renew()
    due = false
  })
  return () => void (due = true)
}
