/*
 * Gives the O&M screens the user and the parameters with which a sample of them can be opened. The
 * type ties the names to the table of screens, and the constants above the table let related
 * screens show the same case, tower or defect.
 */
import type { Samples } from '../../../test/samples'
import type { screens } from './screens'

const id = 'case-4'
const item = {
  id,
  deptId: 'o-1',
  recordTower: 'l-qd-004',
  towerName: '220kV泉东线004号杆塔',
  simpleRemarks: '线下杨树超高',
}
const towerId = 'l-qd-002'
/**
 * The id is built from the tower's, here 'danger-l-qd-002'. `recordShenHeDetailYJ` takes that id
 * alone, while the two older detail screens take the whole object.
 */
const defect = { id: `danger-${towerId}`, dangerRecordType: '2' }

export const samples: Samples<typeof screens> = {
  dangerRecordReport: { as: 'liwei' },
  dangerRecordReReport: { as: 'liwei', params: { item: 'case-6' } },
  dangerDealList: { as: 'liwei' },
  dangerRecordDetails: { params: { id } },
  flowDetail: { params: { id: 'flow-case-4' } },
  aqgzsDetails: { params: { id: 'file-case-4' } },
  dangerDangAn: { params: { id } },
  recordFiles: { params: { id, item: { id: '3-2', name: '现场勘察记录', graude: 25, sort: 2 } } },
  dispatchMission: { params: { item: { id: 'u-liwei', empName: '李伟' } } },
  dispatchTask: { params: { item } },
  missionList: { as: 'liwei' },
  missionDetail: { as: 'liwei', params: { item: 'mission-1' } },

  defectsReportYJ: { as: 'liwei', params: { item: { id: towerId, towerName: '220kV泉东线002号杆塔' } } },
  serchKeysYJ: { as: 'liwei', params: { keys: '绝缘子 破损' } },
  recordShenHeDetailYJ: { as: 'sunhao', params: { item: defect.id } },
  defectsShenHeDetailYJ: { as: 'sunhao', params: { item: defect } },
  defectsDetailYJ: { as: 'liwei', params: { item: defect } },
  recordShenHeYJ: { as: 'sunhao' },
  defectsListYJ: { params: { params: { recordTower: towerId } } },
  towerDefectsListYJ: { params: { item: towerId } },
  dangerRecordListYJ: { params: { dangerRecord_search: { type: 2, lineId: 'l-qd' } } },
}
