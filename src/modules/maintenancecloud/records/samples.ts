import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const line = { lineId: 'l-qd', kvdLineId: 'l-qd', lineName: '220kV泉东线', proInfoId: 'project-1' }
const record = (id: string) => ({ item: { id, groupTaskId: 'sheet-3', recordName: '220kV泉东线停电检修', ...line } })
export const samples: Samples<typeof screens> = {
  jxRecordTask: { as: 'zhouqiang' },
  jxRecordStart: { as: 'zhouqiang', params: record('day-2') },
  jxRecordDetail: { as: 'zhouqiang', params: record('day-1') },
}
