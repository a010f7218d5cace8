import { onShown } from '@/core/screens'
import type { PagedListOf } from './pagedList'

/** Returns a function to call before opening a screen that may change the rows: the list then renews them on return. */
export function renewOnReturn(list: Pick<PagedListOf<unknown>, 'renew'>) {
  let mayHaveChanged = false
  onShown(() => {
    if (mayHaveChanged) void list.renew()
    mayHaveChanged = false
  })
  return () => {
    mayHaveChanged = true
  }
}
