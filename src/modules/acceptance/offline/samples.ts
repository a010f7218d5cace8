import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const item = {
  id: 'kept-ys-1',
  danger_sources: '1',
  dangerRange: '2',
  startTimeStr: '2026-12-26 09:30:00',
  recordTower: 'l-ds-003',
  recordLineName: '110kV东山线',
  towerNo: '003',
  SBBJ: 'pt1',
  SBBJSTR: '杆塔',
  SDSB: 'pt1k1',
  SDSBSTR: '塔身',
  FXBX: 'pt1k1l1',
  FXBXSTR: '塔材',
  danger_area: '312',
  recordFinishRemarks: '110kV东山线003塔身塔材[312]',
}
export const samples: Samples<typeof screens> = {
  myDangerRecord_offline: { rows: { OLVU_DANGER_RECORD: [item, { ...item, id: 'kept-ys-2', dangerRange: '1' }] } },
  myDangerDetail_offline: { params: { item } },
  myDangerUpdate_offline: { params: { item } },
}
