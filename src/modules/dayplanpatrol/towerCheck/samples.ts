import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const towerName = '220kV泉东线001号杆塔'

export const samples: Samples<typeof screens> = {
  jiaoyanTower: { as: 'liwei', params: { item: { towerId: 'l-qd-001', towerName } } },
  rgJiaoyanTower_offline: { as: 'liwei', params: { item: { id: 'row-1', tower_id: 'l-qd-001', towerName } } },
}
