/*
 * Supplies one slant measurement in two shapes: `row` as the phone's table stores it, and `item`
 * as the list screen hands it to the detail screen.
 */
import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const [time, towerId] = ['2026-10-16 10:20:00', 'l-ds-002']
const row = {
  id: 'slant-1',
  tower_id: towerId,
  total_offset: '155.00',
  offset_rate: '3.5',
  result: '2',
  create_date: time,
}
/**
 * Has the field names that `loadData` of the slant screens produces. The total fits the two
 * offsets: the root of 124² + 93² is 155.
 */
const item = {
  id: row.id,
  line_name: '110kV东山线',
  tower_no: '002',
  lineId: 'l-ds',
  towerId,
  forntOffsetStr: '124',
  lateralOffsetStr: '93',
  totalOffsetStr: '155.00',
  lrDirection: '1',
  sizeDirection: '2',
  offsetRateStr: '3.5',
  isPour: '2',
  result: '2',
  createDateStr: time,
  remarks: '',
  user_id: 'u-wangfang',
}

export const samples: Samples<typeof screens> = {
  offline_towerSlantList: { downloaded: true, rows: { olvu_tower_slant: [row] } },
  offline_towerSlantDetail: { downloaded: true, params: { item } },
}
