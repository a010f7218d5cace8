import { loading } from '@/core/feedback'
import type { Check } from '@/kit/form/checks'
import { exact } from '@/kit/form/decimals'
import { type Field, textOf } from '@/kit/form/fields'
import { type Measurement, type Part, reading, shown, verdicts } from './measurement'
import { alwaysEmptying, lineField, type Source, type Span, spanField, spanName, type SubSpan } from './places'

/** The lengths between the spacer rods of one span, in metres: `real0` is that of the first of `subSpans`. */
export interface SubSpans extends Measurement, Partial<Record<`real${number}`, string>> {
  towerTypes?: string
  rodsNumbers?: string
  subSpans?: SubSpan[]
  /** The server's id of each length; a new measurement has none yet. */
  realIds?: string[]
}

const rowsOf = (record: SubSpans) => record.subSpans ?? []
export const realsOf = (record: SubSpans) => rowsOf(record).map((_, at) => textOf(record[`real${at}`]))
export const asReals = (lengths: readonly unknown[]): SubSpans =>
  Object.fromEntries(lengths.map((length, at) => [`real${at}`, textOf(length)]))
export const realKeys = (record: SubSpans) =>
  Object.keys(record).filter((key): key is `real${number}` => /^real\d+$/.test(key))

// a design length of 0 is one that nobody has entered
const hasDesign = ({ sDistance }: SubSpan) => !!exact(sDistance)?.gt(0)
/**
 * Whether a stretch passes; `undefined` while it has not been measured. Those next to the towers may be off by 1.5 %,
 * the others by 3 %. One without a design length does not pass.
 */
function checkResultOne(record: SubSpans, at: number) {
  const rows = rowsOf(record)
  const [design, real] = [exact(rows[at].sDistance), exact(record[`real${at}`])]
  const tolerance = at === 0 || at === rows.length - 1 ? '0.015' : '0.03'
  if (!real) return undefined
  return hasDesign(rows[at]) && real.minus(design!).abs().lte(design!.times(tolerance))
}
/** The last row that does not pass decides: a length outside its band fails the span, a missing one leaves it open. */
export function judgeSubSpans(record: SubSpans) {
  const results = rowsOf(record).map((_, at) => checkResultOne(record, at))
  if (!results.length) return
  const last = results.findLastIndex(passes => !passes)
  if (last < 0) return verdicts().of(true)
  const isMeasured = results[last] !== undefined
  return isMeasured ? verdicts().of(false) : undefined
}
export const subSpanChecks = (record: SubSpans): Check[] => [
  [!rowsOf(record).length, '没有该档的次档距数据，请重新选择档号！'],
]
/** Tells, before the save, which stretches fail for want of a design length: the ledger may be at fault. */
export function lackingDesigns(record: SubSpans) {
  const names = rowsOf(record).flatMap(row => (hasDesign(row) ? [] : `次档距${row.sName ?? ''}`))
  return names.length ? `${names.join('、')}没有设计值，按不合格处理。` : ''
}

const separator = ' -- '
export const ofSpan = (span: Span): SubSpans => ({
  towerId: span.id,
  towerNo: spanName(span, separator),
  towerTypes: `${span.startTowerType ?? ''}${separator}${span.endTowerType ?? ''}`,
  rodsNumbers: textOf(span.rodsNumbers),
})
export const spanFacts: Field<SubSpans>[] = [shown('towerTypes', '杆塔型号'), shown('rodsNumbers', '间隔棒数量')]

/** The fields for line and span. Any choice, even of the same again, removes the rows with what was typed into them. */
export function subSpanPlace(source: Source): Field<SubSpans>[] {
  function dropRows(record: SubSpans) {
    for (const key of realKeys(record)) delete record[key]
    record.subSpans = []
  }
  async function setTimeSpanRecord(record: SubSpans) {
    const spanId = record.towerId!
    dropRows(record)
    const rows = await loading(() => source.subSpans(spanId))
    if (record.towerId === spanId) record.subSpans = rows
  }
  return [
    alwaysEmptying({ ...lineField<SubSpans>(source.spanLines, ['towerTypes', 'rodsNumbers']), changed: dropRows }),
    { ...spanField<SubSpans, Span>(source, separator, ofSpan), changed: setTimeSpanRecord },
    ...spanFacts,
  ]
}

export function subSpanParts(record: SubSpans): Part<SubSpans>[] {
  const fields = rowsOf(record).map(({ sName, sDistance }, at) =>
    reading<SubSpans>({
      key: `real${at}`,
      label: `次档距${sName ?? ''}`,
      unit: `m（${textOf(sDistance) ? `设计 ${sDistance}` : '无设计值'}）`,
      placeholder: '请输入实测值',
      missing: `请输入次档距${at + 1}的实测值！`,
      // without a design length every reading fails: it is not marked, as it may be right
      warns: now => hasDesign(rowsOf(now)[at]) && checkResultOne(now, at) === false,
    }),
  )
  /** Stands there until a span is chosen. */
  const hint: Field<SubSpans> = {
    key: 'subSpans',
    label: '次档距',
    placeholder: '选择档号后填写各次档距',
    computed: () => '',
  }
  return [{ title: '实测值', fields: fields.length ? fields : [hint] }]
}
