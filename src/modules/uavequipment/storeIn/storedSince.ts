import { readDate } from '@/core/dates'
import { asList } from '@/core/locals'
import { kindOf } from '../common/assumed'
import type { DeviceRecord } from '../common/groups'
import { knownBefore, latestOf, rowsOf } from '../common/service'
import type { StoreInRecord, StoreInRow } from './assumed'

/** Times are compared by the minute, however the service writes them, and whether or not it keeps the seconds. */
export const minuteOf = (time?: string) => readDate(time)?.setSeconds(0, 0) ?? 0

/**
 * Those of the devices that were stored in after the keeper had scanned them: by his own save whose answer got lost, or by
 * a colleague. Such a device may have been issued again, and then belongs to whoever has signed for it, though the service
 * calls it "outside" as before. `scannedAt` has the times by the devices' ids.
 */
export async function storedSince(devices: readonly DeviceRecord[], scannedAt: Record<string, string | undefined>) {
  const known = devices.filter(({ id }) => scannedAt[id])
  if (!known.length) return []
  const rows = (await knownBefore(() => rowsOf<StoreInRow>('getRkMaterial', undefined, 'application/json')))?.rows ?? []
  const isSince = ({ rkDate }: StoreInRow, { id }: DeviceRecord) => minuteOf(rkDate) >= minuteOf(scannedAt[id])
  const later = rows.filter(row => kindOf(row) !== 'consumable' && known.some(device => isSince(row, device)))
  const stored = new Set<DeviceRecord>()
  for (const row of later) {
    const items = asList((await latestOf<StoreInRecord>('getSbRkDetail', { id: row.id }))?.rkDetList)
    for (const device of known) if (isSince(row, device) && items.some(({ id }) => id === device.id)) stored.add(device)
  }
  return [...stored]
}
