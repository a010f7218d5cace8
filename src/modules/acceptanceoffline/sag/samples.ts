import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const time = '2026-10-16 10:20:00'
const row = {
  id: 'sag-1',
  observatory_tower: 'l-ds-002',
  observation_tower: 'l-ds-003',
  phase: '1',
  create_date: time,
  inspection_date: time,
  measured_sag: '18.68382394',
  design_sag: '18.00000000',
  test_results: '0',
}
const item = {
  id: row.id,
  voltageGradeStr: '110kV',
  lineName: '110kV东山线',
  startTowerNo: '002',
  endTowerNo: '003',
  phaseStr: 'A相',
  inspectionDateStr: time,
  designSagStr: '18.00000000',
  testResults: '0',
}
const angle = (name: string, d: string, f = '0') => ({ [`${name}DStr`]: d, [`${name}FStr`]: f, [`${name}MStr`]: '0' })
const atSpanEnd = {
  observationSpanStr: '400',
  towerHighStr: '30',
  meterHighStr: '1.5',
  insulatorLengthStr: '4.5',
  meaTemperature: '12',
  ...angle('verticalAngle', '5'),
  ...angle('sag', '3'),
  valueA: '24.00000000',
  valueB: '14.03235370',
  measuredSagStr: '18.68382394',
  deviationStr: '0.68382394',
  deviationRateStr: '3.79902189',
}
const acrossSpan = {
  direction: '1',
  nearTowerSpanStr: '120',
  farTowerSpanStr: '380',
  obsTemperature: '12',
  ...angle('nearAngle', '6'),
  ...angle('farAngle', '4', '30'),
  ...angle('contactAngle', '2'),
  measuredSagStr: '14.36711729',
  slipErrorStr: '-3.63288271',
  ratioDeviationStr: '20.18268172',
}

export const samples: Samples<typeof screens> = {
  offline_facheLineList: { downloaded: true, rows: { olvu_fache_line: [{ ...row, deviation_rate: '3.79902189' }] } },
  offline_facheLineDetail: { params: { item: { ...item, ...atSpanEnd } } },
  offline_fallochiLineDetai: { params: { item: { ...item, ...acrossSpan } } },
}
