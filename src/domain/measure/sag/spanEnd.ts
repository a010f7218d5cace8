/*
 * Reckons the sag of a wire sighted from one end of its span, and describes the form for it. The
 * height of the suspension point above the instrument gives a, the two vertical angles and the
 * span length give b, and both together give the measured sag, which `compared` then rates against
 * the design sag. The computed rows and `compare` run through the same functions, so page and
 * verdict agree. The guards act on readings that contradict each other, while the calculations
 * themselves just stay empty.
 */
import { exact } from '@/kit/form/decimals'
import { type Field, textOf } from '@/kit/form/fields'
import { type Angle, angleField, exceeds, partsOf, rise } from './angles'
import { comparison, length, type Method, emptyReadings, temperatureField } from './fields'
import { compared, type Sag, sagBetween, written } from './rating'

/** The instrument stands at the span's first tower. It sights the far suspension point and the wire's lowest point. */
export interface SpanEnd extends Sag, Angle<'verticalAngle' | 'sag'> {
  observationSpan?: string
  /** The nominal height of that tower. */
  towerHigh?: string
  meterHigh?: string
  insulatorLength?: string
  /** Rows of the page that are computed. */
  aValue?: string
  bValue?: string
}

/**
 * Undefined until all three lengths are there. A negative result is passed on, because
 * `guardHeights` has to tell it from a missing one; `calculateDA` turns both into an empty text.
 */
function aboveInstrument({ towerHigh, meterHigh, insulatorLength }: SpanEnd) {
  const [tower, meter, insulator] = [towerHigh, meterHigh, insulatorLength].map(exact)
  return tower && meter && insulator && tower.minus(meter).minus(insulator)
}
export function calculateDA(record: SpanEnd) {
  const a = aboveInstrument(record)
  return a?.gte(0) ? written(a) : ''
}
/**
 * `rise` gives the height gained per metre of distance between the two sight lines, so the span
 * length scales it to metres.
 */
export function calculateDB(record: SpanEnd) {
  const perMetre = rise(record, 'verticalAngle', 'sag')
  return perMetre === undefined ? '' : written(exact(record.observationSpan)?.times(perMetre))
}
/**
 * Takes a and b back from their written form; an empty one leaves the sag empty too.
 */
const calculateDMeasuredSag = (record: SpanEnd) => sagBetween(exact(calculateDA(record)), exact(calculateDB(record)))
const compare = (record: SpanEnd) => compared(record, calculateDMeasuredSag(record))

/**
 * Equality is allowed: at a height of 30, readings of 1.5 and 28.5 give a = 0, which still yields
 * a sag.
 */
function guardHeights(record: SpanEnd) {
  if (aboveInstrument(record)?.lt(0))
    emptyReadings(record, ['meterHigh', 'insulatorLength'], '仪高和绝缘子串长之和不能大于铁塔呼高！')
}
/**
 * Here only the angle of the lowest point is handed over for emptying, whichever of the two was
 * changed last.
 */
function guardAngles(record: SpanEnd) {
  if (exceeds(record, 'sag', 'verticalAngle'))
    emptyReadings(record, partsOf('sag'), '弧垂点垂直角度不能大于悬挂点垂直角度！')
}

/** What the ledger says of the span. The user types what it lacks or has as 0: without it no sag could be reckoned. */
export function ofLedger(observationSpan: unknown, towerHigh: unknown): SpanEnd {
  // Zero, negative and missing lengths all become empty, and an empty one puts its key into
  // `lacks`: 400 and 0 give '400', '' and ['towerHigh'].
  const known = (length: unknown) => (exact(length)?.gt(0) ? textOf(length) : '')
  const lengths = { observationSpan: known(observationSpan), towerHigh: known(towerHigh) }
  return { ...lengths, lacks: Object.entries(lengths).flatMap(([key, value]) => (value ? [] : key)) }
}
/**
 * Locked and required are opposites here: a length from the ledger cannot be edited, a lacking one
 * must be typed. Both are asked of the record each time, since `lacks` differs from span to span.
 */
const fact = (key: 'observationSpan' | 'towerHigh', label: string): Field<SpanEnd> => {
  const lacks = ({ lacks }: SpanEnd) => !!lacks?.includes(key)
  return { ...length(key, label), readonly: record => !lacks(record), required: lacks }
}
export const spanFacts = [fact('observationSpan', '观测档距'), fact('towerHigh', '铁塔呼高')]
const readings: Field<SpanEnd>[] = [
  temperatureField('实测温度'),
  { ...length('meterHigh', '仪高'), changed: guardHeights },
  { ...length('insulatorLength', '绝缘子串长'), changed: guardHeights },
  angleField('verticalAngle', '悬挂点垂直角度', guardAngles),
  angleField('sag', '弧垂点垂直角度', guardAngles),
]
const results: Field<SpanEnd>[] = [
  { key: 'aValue', label: 'a值', unit: 'm', computed: calculateDA },
  { key: 'bValue', label: 'b值', unit: 'm', computed: calculateDB },
  { key: 'measuredSag', label: '实测弧垂', unit: 'm', computed: calculateDMeasuredSag },
  ...comparison(compare),
]

/**
 * `towerHigh` has no guard as a field, yet a lower tower can make accepted readings too large: 1.5
 * and 4.5 fit a height of 30 but not one of 5. The guard given here checks the same sum for the
 * whole record.
 */
export const spanEnd: Method<SpanEnd> = {
  ofSpan: ['observationSpan', 'towerHigh'],
  readings: ['temperature', 'meterHigh', 'insulatorLength', ...partsOf('verticalAngle'), ...partsOf('sag')],
  parts: [
    { title: '测量数据', fields: [...spanFacts, ...readings] },
    { title: '计算结果', fields: results },
  ],
  compare,
  guard: guardHeights,
}
