import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'
import type { KindName } from './kinds'

const list = (kind: KindName) => listState(() => import('./equipmentList'), 'equipmentListCtrl', { kind })
const form = (kind: KindName) => screen(() => import('./equipmentForm.vue'), { kind })

export const screens = {
  BaseChangeList: listState(() => import('./baseChangeList'), 'baseChangeListCtrl'),
  DaoxianList: list('conductor'),
  DaoxianForm: form('conductor'),
  GroundLineList: list('groundLine'),
  GroundLineForm: form('groundLine'),
  HardwareList: list('hardware'),
  HardwareForm: form('hardware'),
  InsulatorList: list('insulator'),
  InsulatorForm: form('insulator'),
  LineAssessoList: list('accessory'),
  LineAssessoForm: form('accessory'),
  BileiqiList: list('arrester'),
  BileiqiForm: form('arrester'),
  OnlineMonitorList: list('monitor'),
  OnlineMonitorForm: form('monitor'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
