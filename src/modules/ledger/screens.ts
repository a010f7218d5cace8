/*
 * Maps the name of each ledger screen to the way it is loaded: screen() takes a Vue component,
 * listState() a module and the name of the controller in it. The imports stand inside functions,
 * so a screen's code is fetched when its function is called and not with this table. The
 * declaration at the end adds the names to the types of the core's screens, where calls such as
 * goto and switchTo find them.
 */
import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'
import type { KindName } from './equipment/kinds'

/**
 * One module serves several screens, which differ only in the controller they name. That name is
 * given as text, so it has to change together with the export it refers to.
 */
const crossings = () => import('./lines/crossings')
const tzLists = () => import('./lines/tzLists')
/**
 * All seven kinds of equipment share one list controller; the kind passed along is what tells them
 * apart, so list('Daoxian') and list('Hardware') load the same code.
 */
const list = (kind: KindName) => listState(() => import('./equipment/equipmentList'), 'equipmentListCtrl', { kind })
/**
 * The counterpart for a single record: one component for all kinds, with the kind as a fixed
 * parameter. nearbyTowerTwo below uses the same means to show the component of nearbyTower with
 * problems.
 */
const form = (kind: KindName) => screen(() => import('./equipment/equipmentForm.vue'), { kind })

/**
 * The keys are the names other code navigates by, for example goto('towerTaiZhangForm'), and the
 * samples use them too. Renaming one means changing those places as well.
 */
export const screens = {
  dsjTzApplyList: listState(() => import('./applications/dsjTzApplyList'), 'dsjTzApplyListCtrl'),

  taiZhangList: listState(() => import('./lines/taiZhangList'), 'taiZhangListCtrl'),
  taiZhangForm: screen(() => import('./lines/taiZhangForm.vue')),
  chooseLine: listState(() => import('./lines/chooseLine'), 'chooseLineCtrl'),
  lineIndexToTowerModify: listState(() => import('./lines/lineIndexToTowerModify'), 'lineIndexToTowerModifyCtrl'),
  dsjJcglJiaokuaTaizhang: listState(crossings, 'dsjJcglJiaokuaTaizhangCtrl'),
  dsjJcglJiaokuaTaizhangRecode: listState(crossings, 'dsjJcglJiaokuaTaizhangRecodeCtrl'),
  dsjAccrossList: listState(crossings, 'dsjAccrossListCtrl'),
  deptList: listState(tzLists, 'deptListCtrl'),
  lineList: listState(tzLists, 'lineListCtrl'),
  towerTzList: listState(tzLists, 'towerTzListCtrl'),
  userTzList: listState(tzLists, 'userTzListCtrl'),
  scribblingsTzList: listState(tzLists, 'scribblingsTzListCtrl'),
  xsTzList: listState(tzLists, 'xsTzListCtrl'),

  towerTaiZhangList: listState(() => import('./towers/towerTaiZhangList'), 'towerTaiZhangListCtrl'),
  towerTaiZhangForm: screen(() => import('./towers/towerTaiZhangForm.vue')),
  dsjTowerPhotoDataList: listState(() => import('./towers/dsjTowerPhotoDataList'), 'dsjTowerPhotoDataListCtrl'),
  towerModify: listState(() => import('./towers/towerModify'), 'towerModifyCtrl'),
  towerDetailsModify: screen(() => import('./towers/towerDetailsModify.vue')),
  myTower: listState(() => import('./towers/myTower'), 'myTowerCtrl'),
  chooseTower: listState(() => import('./towers/chooseTower'), 'chooseTowerCtrl'),
  towerlist: screen(() => import('./towers/towerlist.vue')),
  nearbyTower: screen(() => import('./towers/nearbyTower.vue')),
  nearbyTowerTwo: screen(() => import('./towers/nearbyTower.vue'), { problems: true }),

  BaseChangeList: listState(() => import('./equipment/baseChangeList'), 'baseChangeListCtrl'),
  DaoxianList: list('Daoxian'),
  DaoxianForm: form('Daoxian'),
  GroundLineList: list('GroundLine'),
  GroundLineForm: form('GroundLine'),
  HardwareList: list('Hardware'),
  HardwareForm: form('Hardware'),
  InsulatorList: list('Insulator'),
  InsulatorForm: form('Insulator'),
  LineAssessoList: list('LineAssesso'),
  LineAssessoForm: form('LineAssesso'),
  BileiqiList: list('Bileiqi'),
  BileiqiForm: form('Bileiqi'),
  OnlineMonitorList: list('OnlineMonitor'),
  OnlineMonitorForm: form('OnlineMonitor'),

  // a line, a tower or a station on the map, with its figures
  lineTzTj: screen(() => import('./map/lineTzTj.vue')),
  towerTzTj: screen(() => import('./map/towerTzTj.vue')),
  deptTzTj: screen(() => import('./map/deptTzTj.vue')),

  // where towers stand: put right by measuring, by hand, and entered anew
  ganTaWeiHuIndex: screen(() => import('./verify/ganTaWeiHuIndex.vue')),
  ganTaJiaoYan: screen(() => import('./verify/ganTaJiaoYan.vue')),
  ganTaJiaoYan_new: screen(() => import('./verify/ganTaJiaoYan_new.vue')),
  xiugaizuobiao: screen(() => import('./verify/xiugaizuobiao.vue')),
  ganTaXinZen: screen(() => import('./verify/ganTaXinZen.vue')),
}
/**
 * An interface cannot extend a typeof expression directly, so the type of the table needs a name
 * first.
 */
type Table = typeof screens
/**
 * Merges with the States interface of the core, so a screen added to the table is known there
 * without a second entry.
 */
declare module '@/core/screens' {
  interface States extends Table {}
}
