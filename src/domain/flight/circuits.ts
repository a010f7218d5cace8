import { showToastTop } from '@/core/feedback'
import type { Ticks } from '@/kit/ticks/ticks'

interface Circuit {
  /** The towers of the other circuits on the same structure, joined by commas. */
  ttshIds?: string
}
export const otherCircuits = ({ ttshIds }: Circuit) => (ttshIds ?? '').split(',').flatMap(id => id.trim() || [])
/** The tower that shares this one's structure; some servers name the tower itself among its circuits. */
export const partnerId = (tower: Circuit & { towerId?: string }) =>
  otherCircuits(tower).find(id => id !== tower.towerId)

/**
 * The rules by which the circuits of one structure are ticked together, for a list's `ticks`. `together` can add a
 * condition, for example that two records are of the same flight.
 */
export function circuits<R extends Circuit>(
  list: () => { rows: R[]; ticks?: Ticks<R> },
  towerId: (row: R) => string | undefined,
  together: (row: R, other: R) => boolean = () => true,
) {
  const partners = (row: R) =>
    list().rows.filter(
      other => other !== row && otherCircuits(other).includes(towerId(row) ?? '') && together(row, other),
    )
  function tapped(row?: R) {
    if (!row || !partners(row).length) return
    showToastTop(list().ticks!.has(row) ? '已同步选择了同塔多回杆塔...' : '已同步取消了同塔多回杆塔...')
  }
  return { partners, tapped }
}
