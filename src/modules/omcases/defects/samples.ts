import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const towerId = 'l-qd-002'
const item = { id: `danger-${towerId}`, dangerRecordType: '2' }
export const samples: Samples<typeof screens> = {
  defectsReportYJ: { as: 'liwei', params: { item: { id: towerId, towerName: '220kV泉东线002号杆塔' } } },
  serchKeysYJ: { as: 'liwei', params: { keys: '绝缘子 破损' } },
  recordShenHeDetailYJ: { as: 'sunhao', params: { item: item.id } },
  defectsShenHeDetailYJ: { as: 'sunhao', params: { item } },
  defectsDetailYJ: { as: 'liwei', params: { item } },
  recordShenHeYJ: { as: 'sunhao' },
  defectsListYJ: { params: { params: { recordTower: towerId } } },
  towerDefectsListYJ: { params: { item: towerId } },
  dangerRecordListYJ: { params: { dangerRecord_search: { type: 2, lineId: 'l-qd' } } },
}
