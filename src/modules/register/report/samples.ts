import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const params = { item: { id: 'l-qd-002', lineId: 'l-qd', lineName: '220kV泉东线', towerNo: '002' } }
const returned = { item: { id: 'defect-l-qd-006' } }
export const samples: Samples<typeof screens> = {
  defectReport: { as: 'liwei', params },
  dangerReport: { as: 'liwei', params },
  provinceDefectReport: { as: 'gaolin' },
  provinceDangerReport: { as: 'gaolin', params },
  defectXg: { as: 'liwei', params: returned },
  hazardXg: { as: 'liwei', params: { item: { id: 'hazard-l-qd-007' } } },
  provinceDefectXg: { as: 'gaolin', params: returned },
}
