import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const item = { id: 'l-qd-002', towerName: '220kV泉东线002号杆塔' }
export const samples: Samples<typeof screens> = {
  defectsUpgradesReport: { as: 'liwei', params: { item } },
  defectsReport: { as: 'liwei', params: { item } },
  defectsReportForSimple: { as: 'liwei', params: { item } },
  defectsChannelReport: { as: 'liwei', params: { item: { id: 'td-l-qd-1', lineId: 'l-qd', lineName: '220kV泉东线' } } },
  reportForToday: { as: 'liwei' },
  serchKeys: { as: 'liwei', params: { keys: '绝缘子 破损' } },
}
