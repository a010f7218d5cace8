import type { Samples } from '../../../test/samples'
import type { screens } from './screens'

const towerId = 'l-qd-002'
const atTower = { as: 'liwei', params: { item: { id: towerId, towerName: '220kV泉东线002号杆塔' } } }
const id = `danger-${towerId}`
const tracked = {
  id: 'track-1',
  recordId: 'danger-l-qd-026',
  opuserName: '李伟',
  optime: '2026-12-24 15:00:00',
  remark: '未见新的缺失',
}

export const samples: Samples<typeof screens> = {
  defectsUpgradesReport: atTower,
  defectsReport: atTower,
  defectsReportForSimple: atTower,
  defectsChannelReport: { as: 'liwei', params: { item: { id: 'td-l-qd-1', lineId: 'l-qd', lineName: '220kV泉东线' } } },
  reportForToday: { as: 'liwei' },
  serchKeys: { as: 'liwei', params: { keys: '绝缘子 破损' } },

  defectsList: {
    params: { appName: '风险记录', all: true, type: '6', params: { onFinish: '1', recordTower: towerId } },
  },
  defectsUpgradesList: { params: { appName: '风险记录', towerId } },

  defectsUpgradesShenHeDetail: { params: { item: id, type: '2' } },
  defectsShenHeDetail: { params: { item: { id }, type: '2' } },
  shenhe: { params: { item: { id: 'danger-l-qd-018' } } },
  defectsDetail: { params: { item: id, type: '2' } },
  tailDetail: { params: { item: tracked } },
  batchShenheUpgrades: { params: { item: `${id},`, type: 2, page: 'recordUpgradesShenHe' } },
  batchShenhe: { params: { item: `${id},`, type: 1, page: 'recordShenHe' } },
  imageAllDetail: { params: { item: id } },
  imageDetail: { params: { item: { id, type: 'fxsb', appName: '上报图片' } } },
}
