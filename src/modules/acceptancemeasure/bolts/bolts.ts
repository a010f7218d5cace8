import { exact } from '@/kit/form/decimals'
import { type Measurement, reading, verdicts } from '@/domain/measure/measurement'

export interface BoltRate extends Measurement {
  /** How many in a hundred of a tower's bolts are tight. */
  boltrate?: string
}

export function judgeBolts({ boltrate }: BoltRate) {
  // a value that was rubbed out counts as none tight; one that was never typed says nothing
  const rate = exact(boltrate === '' ? 0 : boltrate)
  return rate && verdicts().of(rate.gte(97))
}

/** Without its decimal point 79.0 becomes 790, which would pass. */
const caution = ({ boltrate }: BoltRate) => (exact(boltrate)?.gt(100) ? '超过100%，请核对' : undefined)
export const boltFields = [
  reading<BoltRate>({ key: 'boltrate', label: '螺栓紧固率', unit: '%', caution }, { whole: 3, decimals: 2 }),
]
