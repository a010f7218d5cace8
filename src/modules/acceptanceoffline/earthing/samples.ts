import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const measured = { gaugeda: '7.1', gaugedb: '8', gaugedc: '6.5', gaugedd: '7' }
const converted = { gaugeda2: '9.940', gaugedb2: '11.200', gaugedc2: '9.100', gaugedd2: '9.800' }
const values = {
  id: 'earth-1',
  design: '15',
  jjxs: '1.4',
  gaugeflag: '0',
  gaugeflagStr: '合格',
  ...measured,
  ...converted,
}
const [line, time] = ['110kV东山线', '2026-10-16 10:20:00']

export const samples: Samples<typeof screens> = {
  ysResistanceRecord_Offline: {
    rows: { olvu_detection_clresistance: [{ ...values, line_name: line, tower_no: '002', examine_time: time }] },
  },
  ysResistanceRecord_OfflineDetail: {
    downloaded: true,
    params: { item: { ...values, supperLineName: line, towerId: 'l-ds-002', towerNo: '002', examineTimeStart: time } },
  },
}
