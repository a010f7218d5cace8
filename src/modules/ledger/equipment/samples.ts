import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const list = { params: { sbItem: { lineId: 'l-qd' } } }
const form = (entity: string, show: '1' | '2' = '2') => ({
  params: { item_detail: { id: `${entity}-l-qd-001`, lineId: 'l-qd', show } },
})

export const samples: Samples<typeof screens> = {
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
}
