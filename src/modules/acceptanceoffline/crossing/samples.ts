import type { Samples } from '../../../../test/samples'
import type { CrossingRow } from './jckyList'
import type { screens } from './screens'

const [id, create_date, kyw_name] = ['crossing-1', '2026-10-16 10:20:00', '青银高速']
const angles = { angle1_d: '5', angle1_f: '0', angle1_m: '0', angle2_d: '15', angle2_f: '30', angle2_m: '0' }
const header = { id, tower_id: 'l-ds-003', kyw_type: '2', kyw_level: '21', kyw_name, cl_type: '1', result: '1' }
const readings = { id: 'sight-1', jckyid: id, hor_distancesm: '50', ...angles, jc_distance: '9.492', create_date }
const item = { id, lineName: '110kV东山线', towerNo: '003', kywName: kyw_name, type: '1', result: '1' } as CrossingRow

export const samples: Samples<typeof screens> = {
  offline_jckyList: { downloaded: true, rows: { olvu_detection_jcky: [{ ...header, create_date }] } },
  offline_jckyDetail: { rows: { olvu_detection_jckyranging: [readings] }, params: { item } },
}
