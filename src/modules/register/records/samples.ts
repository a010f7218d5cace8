import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const tower = { towerId: 'l-qd-002' }
const defect = { item: { id: 'defect-l-qd-002' } }
const hazard = { item: { id: 'hazard-l-qd-002' } }
export const samples: Samples<typeof screens> = {
  defectsNewList: { params: { item: { id: tower.towerId } } },
  defectHistoryList: { params: tower },
  defectMyDetail: { params: defect },
  defectSh: { params: defect },
  hazardHistoryList: { params: tower },
  hazardMyDetail: { params: hazard },
  hazardSh: { params: hazard },
  provinceDefectHistoryList: { as: 'gaolin', params: tower },
  provinceDefectMyList: { as: 'gaolin' },
  provinceDefectMyDetail: { as: 'gaolin', params: defect },
  provinceDefectShList: { as: 'gaolin' },
  provinceDefectSh: { as: 'gaolin', params: defect },
  provinceHazardHistoryList: { as: 'gaolin', params: tower },
  provinceHazardMyDetail: { as: 'gaolin', params: hazard },
  provinceHazardShList: { as: 'gaolin' },
  provinceHazardSh: { as: 'gaolin', params: hazard },
}
