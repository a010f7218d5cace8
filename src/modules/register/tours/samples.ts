import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const item = {
  id: 'hazard-l-qd-012',
  towerId: 'l-qd-012',
  lineName: '220kV泉东线',
  towerNo: '012',
  hazardJaneTopic: '大型机械施工',
  hazardDescription: '220kV泉东线012保护区内有吊车施工',
  hazardLevel: '3',
}
export const samples: Samples<typeof screens> = {
  hazardTourAdd: { params: { item } },
  hazardTourDetail: { params: { item } },
}
