import { screen } from '@/core/screens'
import { kinds } from './kinds'

type Kind = (typeof kinds)[keyof typeof kinds]
const list = (kind: Kind) => screen(() => import('./equipmentList.vue'), { kind })
const form = (kind: Kind) => screen(() => import('./equipmentForm.vue'), { kind })

export const screens = {
  BaseChangeList: screen(() => import('./baseChangeList.vue')),
  DaoxianList: list(kinds.conductor),
  DaoxianForm: form(kinds.conductor),
  GroundLineList: list(kinds.groundLine),
  GroundLineForm: form(kinds.groundLine),
  HardwareList: list(kinds.hardware),
  HardwareForm: form(kinds.hardware),
  InsulatorList: list(kinds.insulator),
  InsulatorForm: form(kinds.insulator),
  LineAssessoList: list(kinds.accessory),
  LineAssessoForm: form(kinds.accessory),
  BileiqiList: list(kinds.arrester),
  BileiqiForm: form(kinds.arrester),
  OnlineMonitorList: list(kinds.monitor),
  OnlineMonitorForm: form(kinds.monitor),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
