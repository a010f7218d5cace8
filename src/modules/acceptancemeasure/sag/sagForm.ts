import { shallowRef } from 'vue'
import { loading } from '@/core/feedback'
import { http, type Params, type Request } from '@/core/http'
import type { FormParams } from '@/domain/measure/kinds'
import { spanName } from '@/domain/measure/places'
import { addLengths, awaitsLengths, type Method, ofSagSpan, sagInWords, sagPlace } from '@/domain/measure/sag/fields'
import { calculateDDesignSag, type Sag, wireType } from '@/domain/measure/sag/rating'
import { chooseTower, getDesignSag, type ServerSagSpan } from '@/domain/measure/sag/requests'
import { storedVerdicts } from '@/domain/measure/storedVerdicts'
import type { Items } from '@/kit/form/dictionaries'
import { type Field, type Member, membersOf, textOf } from '@/kit/form/fields'
import { orNothing } from '@/kit/load/orNothing'
import type { FormTable } from '../frame/formTable'
import { measureForm } from '../frame/measureForm'
import { measureList, type MeasureListTable } from '../frame/measureList'
import { gradeOfTask, server } from '../frame/source'

/** A sag on the server. */
export interface StoredSag extends Sag {
  observatoryTower?: string
  /** The numbers of both ends; in a record that came from a phone, only the first. */
  startTowerNo?: string
  endTowerNo?: string
  meaTemperature?: string
  testResults?: string
  testingPersonnel?: string
  /** "1" is an isolated span. */
  businessType?: string | number

  // observed from one span away (隔档法), a sag has temperature, deviation, rate and tester under these names
  obsTemperature?: string
  slipError?: string
  ratioDeviation?: string
  testingPersonne?: string
}

export const ask = async <T>(request: Request) => (await http<T | undefined>(request)).t
export const sagSpans = (lineId = '', phase?: string) => chooseTower(ask, lineId, wireType(phase))
const askDesignSags = ({ towerId = '', observationTower = '', phase }: Sag) =>
  getDesignSag(ask, towerId, observationTower, wireType(phase))
const designSags = (record: Sag) => orNothing(askDesignSags(record))

function read<R extends Sag>(row: StoredSag) {
  const temperature = textOf(row.meaTemperature ?? row.obsTemperature)
  const startTowerNo = textOf(row.startTowerNo)
  const record: Sag = {
    ...row,
    towerId: textOf(row.observatoryTower),
    towerNo: row.endTowerNo && !startTowerNo.includes(' - ') ? spanName(row, ' - ') : startTowerNo,
    temperature,
    judgedWith: { temperature, designSag: row.designSag },
    examiner: row.testingPersonnel ?? row.testingPersonne,
  }
  return record as R
}
const storedVerdict = storedVerdicts.facheLineApp

export function sagList(table: Pick<MeasureListTable<StoredSag>, 'kind' | 'title' | 'kindOf'>) {
  // a span has a record for each of its wires: only the phase tells them apart
  const phases = shallowRef<Items>()
  async function loadPhases() {
    phases.value = await orNothing(server.dict('olvu_xs_log_climax')())
  }
  const lines = (row: StoredSag) => [
    phases.value?.find(item => textOf(item.value) === textOf(row.phase))?.label,
    ...sagInWords(row.measuredSag, row.designSag, row.deviationRate ?? row.ratioDeviation),
  ]
  return measureList<StoredSag>({ ...table, read, storedVerdict, lines, neededByLines: loadPhases() })
}

/** All in which the online forms differ. */
interface SagTable<R extends Sag> extends Pick<
  FormTable<R, StoredSag>,
  'kind' | 'titles' | 'parts' | 'fresh' | 'checks' | 'dayLimit' | 'url' | 'completeStored'
> {
  method: Method<R>
  /** Asks for the lengths that the method needs of a span. */
  lengths(record: R, span: ServerSagSpan): Promise<Partial<R> | undefined>
  /** The members that are sent under their own names, beside the place. */
  sent: readonly Member<R>[]
  /** What is sent under other names. */
  params(record: R): Params
}

export function sagForm<R extends Sag>(
  { method, lengths, sent, ...table }: SagTable<R>,
  params: FormParams<StoredSag>,
) {
  /** Enters the design sags and the lengths of a chosen span, unless another one has been chosen since. */
  async function take(record: R, span: ServerSagSpan) {
    const place = () => [record.towerId, record.observationTower, record.phase].join()
    const asked = place()
    const [sags, ofSpan] = await loading(() => Promise.all([designSags(record), orNothing(lengths(record, span))]))
    if (place() === asked) Object.assign(record, { designSags: sags }, ofSpan)
  }
  const { grade, line, phase, towers, takeSpan } = sagPlace(method, { ...server, sagSpans, take })

  const { tower } = params
  /** Chooses the span at a task's tower, as soon as the phase is chosen: each wire has spans of its own. */
  async function takeTaskSpan(record: R) {
    const { lineId, phase } = record
    if (!tower || record.towerId || lineId !== tower.lineId) return
    const spans = await loading(() => sagSpans(lineId, phase))
    const span = spans.find(candidate => ofSagSpan(candidate).towerId === textOf(tower.towerId ?? tower.id))
    if (span && !record.towerId && record.lineId === lineId && record.phase === phase) await takeSpan(record, span)
  }
  async function askLengthsAgain(record: R) {
    const { lineId, phase, observationTower } = record
    const spans = await orNothing(sagSpans(lineId, phase))
    const span = spans?.find(candidate => ofSagSpan(candidate).observationTower === observationTower)
    const found = span && (await orNothing(lengths(record, span)))
    if (found && record.observationTower === observationTower) addLengths(method, record, found)
  }
  /**
   * Asks again for lengths and design sags that did not come when the span was chosen. Without them the sag could not
   * be judged, and a bad one would raise no defect.
   */
  async function prepare(record: R) {
    if (!record.observationTower) return
    if (awaitsLengths(method, record)) await loading(() => askLengthsAgain(record))
    if (!record.temperature || calculateDDesignSag(record)) return
    record.designSags = await loading(() => askDesignSags(record))
  }
  const place: Field<R>[] = [grade, line, { ...phase, changed: takeTaskSpan }, towers]

  return measureForm<R, StoredSag>(
    {
      ...table,
      place,
      read,
      async placeOf({ lineId, phase, towerId, observationTower }) {
        const spans = (await sagSpans(lineId, phase)).map(ofSagSpan)
        const ends = [towerId, textOf(observationTower)].join()
        const span = spans.find(candidate => [candidate.towerId, candidate.observationTower].join() === ends)
        return span && ({ towerNo: span.towerNo } as Partial<R>)
      },
      async completeStored(record) {
        const isRecheck = params.type === '4'
        const isOnlyShown = params.type === '1' || params.type === '3'
        // it is judged by today's design sag, not by that of the record
        if (isRecheck) delete record.judgedWith
        if (isOnlyShown) return
        const [sags] = await Promise.all([designSags(record), table.completeStored?.(record)])
        record.designSags = sags
      },
      async completeForTask(record) {
        // the place is a span: `takeTaskSpan` finds the one at this tower, once the phase is chosen
        Object.assign(record, { towerId: '', towerNo: '' })
        const grade = await orNothing(gradeOfTask(record))
        if (grade) Object.assign(record, { voltageGrade: grade.value, voltageGradeStr: grade.label })
      },
      measured: () => method.readings,
      judge: record => method.compare(record).result,
      storedVerdict,
      prepare,
      params: (record, verdict) => ({
        ...membersOf(record, ['voltageGrade', 'lineId', 'phase', 'observationTower', ...sent]),
        observatoryTower: record.towerId,
        startTowerNo: record.towerNo,
        ...table.params(record),
        testResults: verdict?.code ?? '',
        inspectionDateStr: record.inspectionDate,
        inspectionDate: record.inspectionDate,
      }),
    },
    params,
  )
}
