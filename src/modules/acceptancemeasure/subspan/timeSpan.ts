import type { FormParams } from '@/domain/measure/kinds'
import type { Measurement } from '@/domain/measure/measurement'
import { storedVerdicts } from '@/domain/measure/storedVerdicts'
import type { Span } from '@/domain/measure/places'
import {
  asReals,
  judgeSubSpans,
  lackingDesigns,
  ofSpan,
  realKeys,
  realsOf,
  subSpanChecks,
  subSpanParts,
  subSpanPlace,
  type SubSpans,
} from '@/domain/measure/subSpan'
import { orNothing } from '@/kit/load/orNothing'
import type { StoredSubSpans } from '../assumed'
import { closing } from '../frame/formTable'
import { measureForm } from '../frame/measureForm'
import { measureList } from '../frame/measureList'
import { server, spanFrom, spanOf } from '../frame/source'

/** Its `id` is the span's: one measurement of a span is told from the next by its time, and the ids of its lengths. */
export type StoredTimeSpan = Span & Omit<Measurement, 'id'> & StoredSubSpans & { result?: string }
const storedVerdict = storedVerdicts.olvuTimeSpan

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

const numbered = (real: string, at: number) => `${at + 1}: ${real}`
export const timeSpanListCtrl = () =>
  measureList<StoredTimeSpan>({
    kind: '3',
    title: '次档距',
    read,
    lines: row => [listed(row.reals) && `${listed(row.reals)!.map(numbered).join(' · ')} m`],
    storedVerdict,
  })

/** Replaces the tower of the task by the span that begins there. Without one the user has to choose. */
async function completeForTask(record: SubSpans) {
  const span = await orNothing(spanFrom(record.lineId, record.towerId))
  if (!span) return Object.assign(record, { towerId: '', towerNo: '' })
  Object.assign(record, ofSpan(span), { subSpans: await orNothing(server.subSpans(span.id)) })
}

export const addTimeSpanCtrl = (params: FormParams<StoredTimeSpan>) =>
  measureForm<SubSpans, StoredTimeSpan>(
    {
      kind: '3',
      titles: ['新增次档距测量', '次档距测量记录', '次档距复检'],
      place: subSpanPlace(server),
      parts: record => [...subSpanParts(record), closing],
      read,
      async placeOf(record) {
        const span = await spanOf(record)
        return span && ofSpan(span)
      },
      async completeStored(record) {
        record.subSpans = await server.subSpans(record.towerId!)
      },
      completeForTask,
      measured: realKeys,
      judge: judgeSubSpans,
      storedVerdict,
      checks: subSpanChecks,
      caveat: lackingDesigns,
      dayLimit: true,
      url: '/olvuTimeSpan/save',
      identity: ['realIds'],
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
    params,
  )
