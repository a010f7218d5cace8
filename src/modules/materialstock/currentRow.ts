import { alert, loading } from '@/core/feedback'
import type { PagedListOf } from '@/kit/list'
import { orNothing } from '@/kit/load'

/**
 * The tapped row. While its list is being renewed, or when that has failed, the list is loaded first, and the row found
 * again by its `keys`. Example: 3 of 5 dampers have just been issued, and the old rows still offer all 5. Nothing when
 * the row cannot be had, which the user has been told.
 */
export async function currentRow<R>(list: PagedListOf<R>, shown: R, ...keys: (keyof R)[]) {
  if (!list.loading && !list.failed) return shown
  await orNothing(loading(list.renew))
  const row = list.failed ? undefined : list.rows.find(other => keys.every(key => other[key] === shown[key]))
  if (!row) void alert('提示', '明细未能更新，请先重新加载')
  return row
}
