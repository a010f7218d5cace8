import { context } from '@/core/context'
import { loading } from '@/core/feedback'
import type { RowOf } from '@/core/tables'
import { type Check, exact, type Field, textOf } from '@/kit/form'
import { orNothing } from '@/kit/load'
import type { StoredSubSpans } from '../assumed'
import { defineKind } from '../definition'
import { type Measurement, type Part, reading, shown, verdicts } from '../measurement'
import { asSpan, phone, spanOf as spanOnPhone } from '../phone'
import { measurementTable, mine, newestFirst, owned, type PhoneStore, type Saved } from '../phoneStore'
import { alwaysEmptying, lineField, type Source, type Span, spanField, spanName, type SubSpan } from '../places'
import { server, spanFrom, spanOf } from '../server'

/** The lengths between the spacer rods of one span, in metres: `real0` is that of the first of `subSpans`. */
export interface SubSpans extends Measurement, Partial<Record<`real${number}`, string>> {
  towerTypes?: string
  rodsNumbers?: string
  subSpans?: SubSpan[]
  /** The server's id of each length; a new measurement has none yet. */
  realIds?: string[]
  result?: string
}

const rowsOf = (record: SubSpans) => record.subSpans ?? []
const realsOf = (record: SubSpans) => rowsOf(record).map((_, at) => textOf(record[`real${at}`]))
export const asReals = (lengths: readonly unknown[]): SubSpans =>
  Object.fromEntries(lengths.map((length, at) => [`real${at}`, textOf(length)]))
const realKeys = (record: SubSpans) =>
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
const subSpanChecks = (record: SubSpans): Check[] => [
  [!rowsOf(record).length, '没有该档的次档距数据，请重新选择档号！'],
]
/** Tells, before the save, which stretches fail for want of a design length: the ledger may be at fault. */
function lackingDesigns(record: SubSpans) {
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
const spanFacts: Field<SubSpans>[] = [shown('towerTypes', '杆塔型号'), shown('rodsNumbers', '间隔棒数量')]

/** The fields for line and span. Any choice, even of the same again, removes the rows with what was typed into them. */
function subSpanPlace(source: Source): Field<SubSpans>[] {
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

function subSpanParts(record: SubSpans): Part<SubSpans>[] {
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

// ---- with signal ------------------------------------------------------------------------------------------------

/** Its `id` is the span's: one measurement of a span is told from the next by its time, and the ids of its lengths. */
export type StoredTimeSpan = Span & Omit<Measurement, 'id'> & StoredSubSpans & { result?: string }

const listed = (joined?: string) => (joined ? String(joined).split(',') : undefined)
function read(row: StoredTimeSpan): SubSpans {
  const { id, lineId, lineName, remarks, dangerId } = row
  return {
    id,
    lineId,
    lineName,
    remarks,
    dangerId,
    ...ofSpan(row),
    ...asReals(listed(row.reals) ?? []),
    realIds: listed(row.realIds),
    examiner: row.createById,
    examinerName: row.createByName,
    inspectionDate: row.inspectionDate ?? row.createDateStr,
  }
}

/** Replaces the tower of the task by the span that begins there. Without one the user has to choose. */
async function completeForTask(record: SubSpans) {
  const span = await orNothing(spanFrom(record.lineId, record.towerId))
  if (!span) return Object.assign(record, { towerId: '', towerNo: '' })
  Object.assign(record, ofSpan(span), { subSpans: await orNothing(server.subSpans(span.id)) })
}

// ---- without signal ---------------------------------------------------------------------------------------------

// prettier-ignore
/** A row for each stretch of a span; those of one measurement have the same span and time. */
export const spanReals = measurementTable('olvu_time_span_record_real', [
  'time_span_id', 's_distance', 's_name', 'result', 'remarks', 'dept_id', 'create_date',
])
async function all() {
  const measurements = new Map<string, RowOf<typeof spanReals>[]>()
  for (const row of await spanReals.all(mine(), newestFirst())) {
    const key = `${row.time_span_id} ${row.create_date}`
    measurements.set(key, [row, ...(measurements.get(key) ?? [])])
  }
  return Promise.all([...measurements.values()].map(ofRows))
}
/** A measurement, from the rows of its stretches in their order. */
async function ofRows(rows: RowOf<typeof spanReals>[]): Promise<Saved<SubSpans>> {
  const [{ id, time_span_id: towerId = '', create_date: createDate, result, remarks }] = rows
  const [span, designs] = await Promise.all([spanOnPhone(towerId), phone.subSpans(towerId)])
  return {
    ...(span && { ...ofSpan(asSpan(span)), lineName: span.line_name }),
    id,
    towerId,
    createDate,
    result,
    remarks,
    ...asReals(rows.map(row => row.s_distance)),
    realIds: rows.map(row => row.id),
    subSpans: rows.map(({ s_name: sName }) => designs.find(design => design.sName === sName) ?? { sName }),
  }
}
const kept: PhoneStore<SubSpans> = {
  count: async () => (await all()).length,
  all,
  insert({ towerId: time_span_id, remarks = '', ...record }, verdict, create_date) {
    const common = { time_span_id, result: verdict?.code, remarks, create_date, dept_id: context.user.deptId }
    return [
      spanReals.insert(
        realsOf(record).map((s_distance, at) => ({ ...owned(), ...common, s_distance, s_name: at + 1 })),
      ),
    ]
  },
  remove: ({ towerId, createDate }) => [
    spanReals.remove({ ...mine(), time_span_id: towerId, create_date: createDate }),
  ],
  body: rows => ({
    recordRealList: rows.flatMap(row =>
      realsOf(row).map((sDistanceRealStr, at) => ({
        id: row.realIds![at],
        timeSpanId: row.towerId,
        sDistanceRealStr,
        sName: row.subSpans![at].sName,
        result: row.result,
        createDateStr: row.createDate,
        remarks: row.remarks,
      })),
    ),
  }),
}

export const subSpans = defineKind<SubSpans, StoredTimeSpan>('subSpans', {
  store: 'olvuTimeSpan',
  records: 'timeSpanList',
  read,
  identity: ['realIds'],
  parts: subSpanParts,
  measured: realKeys,
  judge: judgeSubSpans,
  checks: subSpanChecks,
  caveat: lackingDesigns,
  dayLimit: true,
  storedVerdict: ({ result }) => verdicts().byCode(result),
  lines(record) {
    const reals = realKeys(record).map((key, at) => `${at + 1}: ${record[key]}`)
    return [reals.length > 0 && `${reals.join(' · ')} m`]
  },

  online: {
    place: subSpanPlace(server),
    async placeOf(record) {
      const span = await spanOf(record)
      return span && ofSpan(span)
    },
    async completeStored(record) {
      record.subSpans = await server.subSpans(record.towerId!)
    },
    completeForTask,
    url: '/olvuTimeSpan/save',
    params: (record, verdict) => ({
      id: record.towerId,
      result: verdict?.code,
      createById: record.examiner ?? '',
      createDateStr: record.inspectionDate,
      reals: realsOf(record).join(','),
      realIds: realsOf(record)
        .map((_, at) => record.realIds?.[at] ?? '0')
        .join(','),
    }),
  },

  offline: {
    place: subSpanPlace(phone),
    saving: '保存中！',
    kept,
    gone: '档距已不在本机',
    url: '/olvuTimeSpan/uploadCdjRecord',
    // the server lists a measurement once, with the ids of all its rows
    isListed: (row, { realIds }) => !!realIds?.includes(row.id),
  },
})
