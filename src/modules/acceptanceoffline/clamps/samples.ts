import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'
import type { ClampRow } from './tubeLineList'

const create_date = '2026-10-16 10:20:00'
const sizes = { welding_size: '34.9', opposite_crimping: '34.6', is_qualified: '2' }
const row = { id: 'clamp-1', status: '1', tower_id: 'span-l-ds-001', install_phase: '0', ...sizes, create_date }

const place = { line_name: '110kV东山线', start_tower_no: '001', end_tower_no: '002', voltageGradeStr: '110kV' }
const crimped = { installPhaseStr: 'A相', weldingSizeStr: '34.9', oppositeCrimpingStr: '34.6', isQualified: '2' }
const detail = (status: string, measured: object) => ({
  params: { item: { id: row.id, status, ...place, inspectionDate: create_date, ...measured } as ClampRow },
})

export const samples: Samples<typeof screens> = {
  offline_tubeLineList: { downloaded: true, rows: { olvu_tube_line: [row] }, params: { status: '1' } },
  offline_tubeLineDetail: detail('1', crimped),
  offline_tubeLinexjDetail: detail('2', { ...crimped, installLineStr: '左线', spacerDistance: '86.5' }),
  offline_tubeLinednDetail: detail('3', { ...crimped, installPhaseStr: '左地线', installLineStr: '大号侧' }),
  offline_tubeLinedjDetail: detail('4', { installPhaseStr: '右地线', spacerDistance: '42.25' }),
}
