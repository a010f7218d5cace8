import { exact } from '@/kit/form/decimals'
import { type Measurement, reading, verdicts } from './measurement'

export interface BoltRate extends Measurement {
  /** How many in a hundred of a tower's bolts are tight. */
  boltrate?: string
}

export function judgeBolts({ boltrate }: BoltRate) {
  // a value that was rubbed out counts as none tight; one that was never typed says nothing
  const rate = exact(boltrate === '' ? 0 : boltrate)
  return rate && verdicts().of(rate.gte(97))
}

export const boltFields = [
  reading<BoltRate>({ key: 'boltrate', label: '螺栓紧固率', unit: '%' }, { whole: 3, decimals: 2 }),
]
