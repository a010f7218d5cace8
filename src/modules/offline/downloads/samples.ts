import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const filled = { as: 'liwei', downloaded: true } as const
export const samples: Samples<typeof screens> = {
  offLineData: filled,
  offJgbData: filled,
  xunshiPlan_offline: { ...filled, params: { item: '1' } },
  xunshiPlan_offlineDetail: { ...filled, params: { item: { id: 'dp-1', name: '220kV泉东线001-004号正常巡视' } } },
  jsjdPlan_offline: filled,
  jsjdTowers_offlineDetail: { ...filled, params: { item: { id: 'jd-1', name: '220kV泉东线接地电阻检测' } } },
}
