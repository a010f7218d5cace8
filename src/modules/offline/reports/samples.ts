import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const towerName = '220kV泉东线002号杆塔'
const atTower = { as: 'liwei', params: { item: { id: 'l-qd-002', tower_name: towerName, line_id: 'l-qd' } } }
const names = { sdssStr: '线路本体', sbbjStr: '伞裙', fxlxStr: '破损', fxbxStr: '伞裙破损1片' }
export const samples: Samples<typeof screens> = {
  defectsReport_offline: atTower,
  defectsReportYJ_offline: atTower,
  defectsUpgradesReport_offline: atTower,
  serchKeys_offline: { as: 'liwei', params: { keys: '绝缘子 破损' } },
  defectsDetail_offline: { params: { item: { id: 'd1', towerName, recordRemarks: 'B相绝缘子伞裙破损', ...names } } },
}
