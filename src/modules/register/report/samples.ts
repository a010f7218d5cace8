import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const params = { item: { id: 'l-qd-002', lineId: 'l-qd', lineName: '220kV泉东线', towerNo: '002' } }
const returned = { item: { id: 'defect-l-qd-006' } }
export const samples: Samples<typeof screens> = {
  defectReport: { as: 'zhouqiang', params },
  dangerReport: { as: 'zhouqiang', params },
  provinceDefectReport: { as: 'gaolin' },
  provinceDangerReport: { as: 'gaolin', params },
  defectXg: { as: 'zhouqiang', params: returned },
  hazardXg: { as: 'zhouqiang', params: { item: { id: 'hazard-l-qd-007' } } },
  provinceDefectXg: { as: 'gaolin', params: returned },
}
