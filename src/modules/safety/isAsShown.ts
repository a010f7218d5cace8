import { alert, loading } from '@/core/feedback'
import { unlessLost } from '@/kit/load/unlessLost'

/**
 * To be called before a record is deleted from its own page, as colleagues add their work and photos to it: what they have
 * added since it was opened is shown first. `read` reads the record again, and `shows` what the page has of it. A form
 * takes that over by `show`.
 */
export async function isAsShown(shows: () => unknown, read: () => Promise<unknown>, show?: () => Promise<unknown>) {
  const seen = JSON.stringify(shows())
  await unlessLost(loading(read))
  if (JSON.stringify(shows()) === seen) return true
  if (show) await loading(show)
  void alert('提示', '该记录刚被修改，没有删除，请核对。')
  return false
}
