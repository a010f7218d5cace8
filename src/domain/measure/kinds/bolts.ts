import { context } from '@/core/context'
import { exact } from '@/kit/form'
import { defineOnlineKind } from '../definition'
import { type Measurement, reading, verdicts } from '../measurement'

export interface BoltRate extends Measurement {
  /** How many in a hundred of a tower's bolts are tight. */
  boltrate?: string
  result?: string
}

export function judgeBolts({ boltrate }: BoltRate) {
  // a value that was rubbed out counts as none tight; one that was never typed says nothing
  const rate = exact(boltrate === '' ? 0 : boltrate)
  return rate && verdicts().of(rate.gte(97))
}

/** Without its decimal point 79.0 becomes 790, which would pass. */
const isOver = ({ boltrate }: BoltRate) => !!exact(boltrate)?.gt(100)
const caution = (record: BoltRate) => (isOver(record) ? '超过100%，请核对' : undefined)
const fields = [
  reading<BoltRate>({ key: 'boltrate', label: '螺栓紧固率', unit: '%', caution }, { whole: 3, decimals: 2 }),
]

export const bolts = defineOnlineKind<BoltRate>('bolts', {
  store: 'boltRate',
  records: 'boltRateList',
  titles: { add: '新增螺栓紧固率' },
  parts: () => [{ title: '测量数据', fields }],
  measured: () => ['boltrate'],
  judge: judgeBolts,
  checks: record => [[!judgeBolts(record), '请输入螺栓紧固率！']],
  caveat: record => (isOver(record) ? '螺栓紧固率超过100%，请核对。' : ''),
  storedVerdict: ({ result }) => verdicts().of(String(result) === '1'),
  lines: ({ boltrate }) => [`紧固率 ${boltrate || '—'}%`],
  tapOnlyShows: true,
  online: {
    url: '/boltRate/save',
    params: ({ lineId, towerId, boltrate, examiner, inspectionDate }, verdict) => ({
      lineId,
      towerId,
      boltrate,
      result: verdict?.code,
      examiner: examiner || context.user.id,
      inspectionDateStr: inspectionDate,
    }),
  },
})
