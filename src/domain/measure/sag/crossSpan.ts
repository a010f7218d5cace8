import { exact } from '@/kit/form/decimals'
import type { Field } from '@/kit/form/fields'
import { type Angle, angleField, exceeds, partsOf, rise } from './angles'
import { comparison, length, type Method, emptyReadings, temperatureField } from './fields'
import { compared, type Sag, sagBetween } from './rating'

/** The instrument stands one span away, and sights both suspension points and the tangent of the wire between them. */
export interface CrossSpan extends Sag, Angle<'nearAngle' | 'farAngle' | 'contactAngle'> {
  /** "1" from the span before the observed one, "2" from that behind it. */
  direction?: string
  nearTowerSpan?: string
  /** The observed span. */
  farTowerSpan?: string
  /** What the ledger has as the near span, for each direction. */
  nearTowerSpan1?: string
  nearTowerSpan2?: string
}

function calculateDMeasuredSag(record: CrossSpan) {
  const [near, far] = [exact(record.nearTowerSpan), exact(record.farTowerSpan)]
  const [toNear, toFar] = [rise(record, 'nearAngle', 'contactAngle'), rise(record, 'farAngle', 'contactAngle')]
  if (!near || !far || toNear === undefined || toFar === undefined) return ''
  return sagBetween(near.plus(far).times(toFar), near.times(toNear))
}
const compare = (record: CrossSpan) => compared(record, calculateDMeasuredSag(record))

function guardAngles(record: CrossSpan) {
  const refuse = (why: string) => emptyReadings(record, partsOf('contactAngle'), why)
  if (exceeds(record, 'contactAngle', 'nearAngle')) refuse('切点角度不能大于近挂点角度！')
  else if (exceeds(record, 'contactAngle', 'farAngle')) refuse('切点角度不能大于远挂点角度！')
}

/** The near span in the chosen direction. */
export const nearSpan = ({ direction, nearTowerSpan1, nearTowerSpan2 }: CrossSpan) =>
  (String(direction) === '2' ? nearTowerSpan2 : nearTowerSpan1) ?? ''
function choosD(record: CrossSpan) {
  record.nearTowerSpan = nearSpan(record)
}

const directions = [
  { value: '1', label: '小号往大号' },
  { value: '2', label: '大号往小号' },
]
const readings: Field<CrossSpan>[] = [
  { key: 'direction', label: '观测方向', type: 'radio', items: directions, changed: choosD },
  length('nearTowerSpan', '近档档距'),
  length('farTowerSpan', '远档档距'),
  temperatureField('观测温度'),
  angleField('nearAngle', '近挂点角度', guardAngles),
  angleField('farAngle', '远挂点角度', guardAngles),
  angleField('contactAngle', '切点角度', guardAngles),
]
const results: Field<CrossSpan>[] = [
  { key: 'measuredSag', label: '实测弧垂', unit: 'm', computed: calculateDMeasuredSag },
  ...comparison(compare, '弧垂误差'),
]

export const crossSpan: Method<CrossSpan> = {
  ofSpan: ['nearTowerSpan', 'farTowerSpan', 'nearTowerSpan1', 'nearTowerSpan2'],
  readings: ['temperature', ...partsOf('nearAngle'), ...partsOf('farAngle'), ...partsOf('contactAngle')],
  parts: [
    { title: '测量数据', fields: readings },
    { title: '计算结果', fields: results },
  ],
  compare,
}
