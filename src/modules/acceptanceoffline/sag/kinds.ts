import { crossSpanSags, spanEndSags } from '@/domain/local/measurements'
import { type CrossSpan, crossSpan, nearSpan } from '@/domain/measure/sag/crossSpan'
import { ofLedger, type SpanEnd, spanEnd } from '@/domain/measure/sag/spanEnd'
import type { Place } from '../frame/localForm'
import { type LocalSag, localSagDetail, localSagForm, localSagList, type SagRow } from './localSag'

/** The columns of an angle: its degrees, minutes and seconds. */
const angle = <Name extends string>(column: string, name: Name) =>
  (['D', 'F', 'M'] as const).map(
    part => [`${column}_${part.toLowerCase()}`, `${name}${part}Str`, `${name}${part}`] as const,
  )

const facheLine: LocalSag<SpanEnd> = {
  kind: '6',
  name: '档端法',
  states: { list: 'offline_facheLineList', add: 'offline_addFacheLine', detail: 'offline_facheLineDetail' },
  method: spanEnd,
  lengths: row => ofLedger(row.start_span_length, row.nominal_height),
  table: spanEndSags,
  columns: [
    ['observation_span', 'observationSpanStr', 'observationSpan'],
    ['tower_high', 'towerHighStr', 'towerHigh'],
    ['mea_temperature', 'meaTemperature', 'temperature'],
    ['meter_high', 'meterHighStr', 'meterHigh'],
    ['insulator_length', 'insulatorLengthStr', 'insulatorLength'],
    ...angle('vertical_angle', 'verticalAngle'),
    ...angle('sag', 'sag'),
    ['a_value', 'valueA', 'aValue'],
    ['b_value', 'valueB', 'bValue'],
    ['deviation', 'deviationStr', 'deviation'],
    ['deviation_rate', 'deviationRateStr', 'deviationRate'],
    ['testing_personnel', 'testingPersonnel', 'examiner'],
  ],
  url: '/facheLineApp/uploadTubLineRecord',
  bodyKey: 'facheLineList',
}
export const offline_facheLineListCtrl = () => localSagList(facheLine)
export const offline_addFacheLineCtrl = ({ at }: { at?: Place<SpanEnd> } = {}) => localSagForm(facheLine, at)
export const offline_facheLineDetailCtrl = ({ item }: { item: SagRow }) => localSagDetail(facheLine, item)

const fallochiLine: LocalSag<CrossSpan> = {
  kind: '7',
  name: '隔档法',
  states: { list: 'offline_fallochiLineList', add: 'offline_addFallochiLine', detail: 'offline_fallochiLineDetai' },
  method: crossSpan,
  fresh: { direction: '1' },
  lengths({ start_span_length: farTowerSpan, end_span_length: neighbours = '' }, { direction }) {
    // "310,295": the spans before and behind. A single length is that of the span behind
    const [before, behind] = neighbours.includes(',') ? neighbours.split(',') : ['', neighbours]
    const near = { nearTowerSpan1: before, nearTowerSpan2: behind }
    return { ...near, nearTowerSpan: nearSpan({ ...near, direction }), farTowerSpan }
  },
  table: crossSpanSags,
  columns: [
    ['direction', 'direction', 'direction'],
    ['near_tower_span', 'nearTowerSpanStr', 'nearTowerSpan'],
    ['far_tower_span', 'farTowerSpanStr', 'farTowerSpan'],
    ...angle('near_angle', 'nearAngle'),
    ...angle('far_angle', 'farAngle'),
    ...angle('contact_angle', 'contactAngle'),
    ['obs_temperature', 'obsTemperature', 'temperature'],
    ['slip_error', 'slipErrorStr', 'deviation'],
    ['ratio_deviation', 'ratioDeviationStr', 'deviationRate'],
    ['testing_personne', 'testingPersonne', 'examiner'],
  ],
  url: '/fallochiLineApp/uploadTubLineRecord',
  bodyKey: 'fallochiLineList',
}
export const offline_fallochiLineListCtrl = () => localSagList(fallochiLine)
export const offLine_addFallochiLineCtrl = ({ at }: { at?: Place<CrossSpan> } = {}) => localSagForm(fallochiLine, at)
export const offline_fallochiLineDetaiCtrl = ({ item }: { item: SagRow }) => localSagDetail(fallochiLine, item)
