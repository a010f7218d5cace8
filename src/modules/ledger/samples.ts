/*
 * Holds what the ledger's screens are opened with as samples, under the same keys as the table in
 * screens.ts. The constants at the top are shared between entries, so changing one changes several
 * screens. Ids build on one another: tower l-qd-007 stands on line l-qd.
 */
import type { Samples } from '../../../test/samples'
import type { screens } from './screens'

const crossed = { lineId: 'l-tq', lineName: '500kV泰泉I线' }
const station = { params: { tjdeptId: 'o-1' } }
const line = { lineId: 'l-qd', lineName: '220kV泉东线' }
const list = { params: { sbItem: { lineId: 'l-qd' } } }
/**
 * form('dsjDaoxian') gives the id dsjDaoxian-l-qd-001 on line l-qd, with show '2'; only the online
 * monitor's form passes '1'.
 */
const form = (entity: string, show: '1' | '2' = '2') => ({
  params: { item_detail: { id: `${entity}-l-qd-001`, lineId: 'l-qd', show } },
})

/**
 * An entry may name a user with as instead of giving params, and params may be a function of the
 * sample world, as in the last entry, which needs the tower itself and not just its id.
 */
export const samples: Samples<typeof screens> = {
  dsjTzApplyList: { as: 'wangfang' },

  taiZhangForm: { params: { item_detail: { id: 'l-qd', show: '2' } } },
  dsjJcglJiaokuaTaizhang: { params: { item: crossed, type: 'JCKY' } },
  dsjJcglJiaokuaTaizhangRecode: { params: { item: { id: 'jk-l-tq-020' } } },
  dsjAccrossList: { params: { item: crossed, type: 'SK' } },
  lineList: station,
  towerTzList: station,
  userTzList: station,
  scribblingsTzList: { params: { xsTjLineId: 'l-qd' } },
  xsTzList: { params: { tjTower: 'l-qd-021' } },

  towerTaiZhangList: { params: { sbItem: line } },
  towerTaiZhangForm: { params: { item_detail: { ...line, id: 'l-qd-007', show: '2' } } },
  dsjTowerPhotoDataList: { params: { item: { ...line, id: 'l-qd-007' } } },
  towerModify: { params: { item: 'l-qd' } },
  towerDetailsModify: { params: { item: 'l-qd-007', lineId: 'l-qd' } },
  chooseTower: { params: { item: { xlid: 'l-qd' } } },

  BaseChangeList: list,
  DaoxianList: list,
  DaoxianForm: form('dsjDaoxian'),
  GroundLineList: list,
  GroundLineForm: form('dsjGroundLine'),
  HardwareList: list,
  HardwareForm: form('dsjHardware'),
  InsulatorList: list,
  InsulatorForm: form('dsjInsulator'),
  LineAssessoList: list,
  LineAssessoForm: form('dsjLineAssesso'),
  BileiqiList: list,
  BileiqiForm: form('dsjBileiqi'),
  OnlineMonitorList: list,
  OnlineMonitorForm: form('dsjOnlineMonitor', '1'),

  lineTzTj: { params: { item: { type: 'line', lineIds: 'l-qd' } } },
  towerTzTj: { params: { item: { type: 'tower', towerIds: 'l-qd-007' } } },
  deptTzTj: { params: { item: { type: 'office', officeIds: 'o-1' } } },

  ganTaJiaoYan_new: { params: world => ({ jiaoyanTower: world.tower('l-qd-002')! }) },
}
