import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const item = { id: 'work-l-tq', taskStatus: '3' }
const defects = [
  { id: 'defect-l-tq-002', lineName: '500kV泰泉I线', towerNo: '002', defectContent: '500kV泰泉I线002塔材螺栓缺失3颗' },
]
export const samples: Samples<typeof screens> = {
  wkRepairDefectList: { as: 'zhouqiang', params: { item } },
  wkRepair: { as: 'zhouqiang', params: { item: { ...item, defects } } },
  wkEvaluation: { as: 'sunhao', params: { item } },
}
