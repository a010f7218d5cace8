import { onShown } from '@/core/screens'
import type { PagedListOf } from './pagedList'

/** Returns a function to call before opening a screen that may change the rows: the list then renews them on return. */
export function renewOnReturn(list: Pick<PagedListOf<unknown>, 'renew'>) {
  let due = false
  onShown(() => {
    if (due) void list.renew()
    due = false
  })
  return () => void (due = true)
}
