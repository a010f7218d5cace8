/*
 * Runs the offline form, list and detail screen for the sub-spans of a span. One measurement is
 * stored as several rows, one for each stretch, and nothing but the user, the span and the time
 * holds them together. The form therefore stamps its rows with a single time, `loadData` folds
 * them into one entry, and `rowsOf` finds them again for deletion, upload and the detail view. Any
 * change to how rows are stamped must keep these in step.
 */
import { goto, gotoDetail, returnTo } from '@/core/screens'
import { mine, newestFirst, spanReals, stamps } from '@/domain/local/measurements'
import { remarks, shown, verdicts } from '@/domain/measure/measurement'
import {
  asReals,
  judgeSubSpans,
  lackingDesigns,
  ofSpan,
  realsOf,
  spanFacts,
  subSpanChecks,
  subSpanParts,
  subSpanPlace,
  type SubSpans,
} from '@/domain/measure/subSpan'
import { nameOfTower } from '@/domain/towers/records'
import { spokenTime } from '@/kit/dates/format'
import { localDetail, localForm } from '../frame/localForm'
import { localList } from '../frame/localList'
import { asSpan, phone, spanOf } from '../frame/source'

const place = { title: '测量位置', fields: subSpanPlace(phone) }

export const offline_addTimeSpanCtrl = () =>
  localForm<SubSpans>({
    title: '新增次档距测量',
    draft: 'offline_addTimeSpan',
    // Built from the record each time, because the fields for the stretches depend on it.
    parts: record => [place, ...subSpanParts(record), { title: '其他', fields: [remarks] }],
    checks: subSpanChecks,
    caveat: lackingDesigns,
    judge: judgeSubSpans,
    saving: '保存中！',
    // The stretches are numbered from 1 in the order of the lengths: 79.4 and 119 become the rows
    // with `s_name` 1 and 2. They all get the same `time`, without which the list would show them
    // as separate measurements.
    rows(record, verdict, time) {
      const common = { time_span_id: record.towerId, result: verdict?.code, remarks: record.remarks ?? '' }
      const rows = realsOf(record).map((s_distance, at) => ({ ...stamps(time), ...common, s_distance, s_name: at + 1 }))
      return [spanReals.insert(rows)]
    },
    toList: () => returnTo('offline_timeSpanList'),
  })

/** One measurement. It has a row for each stretch of the span, all with the same time. */
interface TimeSpanEntry extends SubSpans {
  /** The id of any one of its rows. */
  id: string
  time_span_id?: string
  create_date?: string
  result?: string
}
/**
 * The key of a whole measurement, not of a row. `mine()` is part of it, so the rows of another
 * user are left alone even if span and time agree.
 */
const rowsOf = ({ time_span_id, create_date }: TimeSpanEntry) => ({ ...mine(), time_span_id, create_date })
/** The measured lengths, in the order of the stretches. */
const realsIn = (entry: TimeSpanEntry) => spanReals.all(rowsOf(entry), { order: 'CAST(s_name AS integer)' })

/**
 * Four rows with the same span and time give one entry, which bears the id of the first row met. A
 * `Map` keeps the order of insertion, so the entries stay newest first as the rows were.
 */
async function loadData() {
  const entries = new Map<string, TimeSpanEntry>()
  const rows = await spanReals.all(mine(), newestFirst())
  for (const { id, time_span_id, create_date = '', result, remarks } of rows) {
    const key = `${time_span_id} ${create_date}`
    // Comes before the lookup, so that the span is read once for a measurement and not for each
    // stretch.
    if (entries.has(key)) continue
    const span = await spanOf(time_span_id)
    // For a span that is not on the phone this is undefined and adds no fields; the missing
    // `towerNo` then makes the list show its note instead of a name.
    const place = span && { ...ofSpan(asSpan(span)), lineName: span.line_name }
    entries.set(key, { ...place, id, time_span_id, create_date, result, remarks })
  }
  return [...entries.values()]
}

export const offline_timeSpanListCtrl = () =>
  localList<TimeSpanEntry, { realIds?: string }>({
    title: '次档距记录',
    rows: loadData,
    failed: entry => entry.result === '2',
    look: entry => ({
      title: entry.towerNo ? nameOfTower(entry) : '档距已不在本机',
      right: verdicts().byCode(entry.result)?.text,
      lines: [spokenTime(entry.create_date), entry.remarks],
    }),
    add: () => goto('offline_addTimeSpan'),
    gotoDetail: entry => gotoDetail('offline_timeSpanDetail', entry),
    // Deletes the rows of all stretches; going by the entry's id would remove one and leave the
    // others.
    remove: entry => [spanReals.remove(rowsOf(entry))],
    url: '/olvuTimeSpan/uploadCdjRecord',
    // Unfolds the entries into their rows again: two measurements of four stretches each are sent
    // as one flat list of eight records.
    body: async entries => ({
      recordRealList: (await Promise.all(entries.map(realsIn))).flat().map(row => ({
        id: row.id,
        timeSpanId: row.time_span_id,
        sDistanceRealStr: row.s_distance,
        sName: row.s_name,
        result: row.result,
        createDateStr: row.create_date,
        remarks: row.remarks,
      })),
    }),
    kind: '3',
    // the server lists a measurement once, with the ids of all its rows
    isListed: (entry, listed) => String(listed.realIds).split(',').includes(entry.id),
  })

export const offline_timeSpanDetailCtrl = ({ item }: { item: TimeSpanEntry }) =>
  localDetail<SubSpans>({
    title: '次档距测量详情',
    // Goes by the measured rows: each stretch takes the design with the same `sName`, or just its
    // name where there is none. `subSpans` and the lengths thus have equal length and order, so a
    // length stands beside its own stretch.
    async load() {
      const [reals, designs] = await Promise.all([realsIn(item), phone.subSpans(item.time_span_id ?? '')])
      const subSpans = reals.map(({ s_name: sName }) => designs.find(design => design.sName === sName) ?? { sName })
      return { ...item, inspectionDate: item.create_date, subSpans, ...asReals(reals.map(row => row.s_distance)) }
    },
    parts: record => [
      { title: '测量位置', fields: [shown('lineName', '线路名称'), shown('towerNo', '档号'), ...spanFacts] },
      ...subSpanParts(record),
      { title: '其他', fields: [shown('inspectionDate', '测量时间'), shown('remarks', '备注')] },
    ],
    // Shows the stored result; the lengths are not judged again.
    verdict: () => verdicts().byCode(item.result),
  })
