import type { FormParams } from '@/domain/measure/kinds'
import { type CrossSpan, crossSpan, nearSpan } from '@/domain/measure/sag/crossSpan'
import { ratingChecks } from '@/domain/measure/sag/fields'
import { selectPreTower, type ServerSagSpan } from '@/domain/measure/sag/requests'
import { textOf } from '@/kit/form/fields'
import { orNothing } from '@/kit/load/orNothing'
import { closing } from '../frame/formTable'
import { crossSpanSave } from './assumed'
import { ask, sagForm, sagList, sagSpans, type StoredSag } from './sagForm'

export const fallochiLineListCtrl = () => sagList({ kind: '7', title: '隔档法弧垂观测' })

/** The lengths of the spans before and behind the observed one: the instrument stands at the far end of one of them. */
const neighbours = async ({ lineId = '' }: CrossSpan, span: ServerSagSpan) => ({
  nearTowerSpan1: await orNothing(selectPreTower(ask, lineId, span.startTowerNo)),
  nearTowerSpan2: textOf(span.spanLengthEd),
})
async function getTowerData(record: CrossSpan, span: ServerSagSpan): Promise<CrossSpan> {
  const near = await neighbours(record, span)
  return { ...near, nearTowerSpan: nearSpan({ ...record, ...near }), farTowerSpan: textOf(span.spanLengthSt) }
}
/** Finds the lengths on both sides. A stored record keeps its own until the user changes the direction. */
async function completeStored(record: CrossSpan) {
  const spans = await orNothing(sagSpans(record.lineId, record.phase))
  const span = spans?.find(({ startTowerId }) => textOf(startTowerId) === record.towerId)
  if (span) Object.assign(record, await neighbours(record, span))
}

export const addFallochiLineCtrl = (params: FormParams<StoredSag>) =>
  sagForm<CrossSpan>(
    {
      kind: '7',
      titles: ['新增隔档法观测', '隔档法观测记录', '隔档法复检'],
      method: crossSpan,
      parts: () => [...crossSpan.parts, closing],
      fresh: { direction: '1' },
      lengths: getTowerData,
      completeStored,
      checks: record => ratingChecks(crossSpan, record),
      url: crossSpanSave,
      sent: ['direction', 'nearTowerSpan', 'farTowerSpan', ...crossSpan.readings.filter(key => key !== 'temperature')],
      params(record) {
        const { measuredSag, designSag, deviation, deviationRate } = crossSpan.compare(record)
        return {
          obsTemperature: record.temperature,
          testingPersonne: record.examiner ?? '',
          measuredSag,
          designSag,
          slipError: deviation,
          ratioDeviation: deviationRate,
        }
      },
    },
    params,
  )
