import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'
import type { KindName } from './kinds'

const list = (kind: KindName) => listState(() => import('./equipmentList'), 'equipmentListCtrl', { kind })
const form = (kind: KindName) => screen(() => import('./equipmentForm.vue'), { kind })

export const screens = {
  BaseChangeList: listState(() => import('./baseChangeList'), 'baseChangeListCtrl'),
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
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
