import type { Samples } from '../../../test/samples'
import type { screens } from './screens'

const paper = (as: string, id: string) => ({ as, params: { item: { id } } })
const leader = { title: '负责人签名', whose: 'user' } as const
const line = { lineId: 'l-qd', kvdLineId: 'l-qd', lineName: '220kV泉东线', proInfoId: 'project-1' }
const record = (id: string) => ({ item: { id, groupTaskId: 'sheet-3', recordName: '220kV泉东线停电检修', ...line } })

export const samples: Samples<typeof screens> = {
  wospLists: { as: 'wujun' },
  ticketChangeList: { as: 'sunhao' },
  gzpqf: paper('sunhao', 'ticket-1'),
  gzpsh: paper('wujun', 'ticket-4'),
  twoTicketSh: paper('wujun', 'ticket-2'),
  threeTicketSh: paper('hejing', 'ticket-3'),
  groupTaskList: { as: 'wujun' },
  groupTaskSh: paper('zhouqiang', 'sheet-2'),
  gzpSignUser: { params: leader },

  dgDwJdkList: { as: 'wujun' },
  dgDwAddRecord: { as: 'liuyang', params: { item: { dictLabel: '停电检修', dictValue: '1' } } },
  dgDwShenHeDetail: { as: 'wujun', params: { item: { id: 'jdk-1' }, signing: true } },
  dgDwSignUser: { params: { title: '到位检查人员签名', whose: 'user' } },

  jxRecordTask: { as: 'zhouqiang' },
  jxRecordStart: { as: 'zhouqiang', params: record('day-2') },
  jxRecordDetail: { as: 'zhouqiang', params: record('day-1') },
  jxRecordPictures: { as: 'zhouqiang', params: record('day-2') },
  jxRecorders: { as: 'zhouqiang', params: record('day-2') },

  trainingList: { as: 'zhouqiang' },
  trainingForm: paper('zhouqiang', 'training-1'),
  trainingDetail: paper('zhouqiang', 'training-2'),
  workSafetyList: { as: 'zhouqiang' },
  workSafetyForm: paper('zhouqiang', 'safety-1'),
  workSafetyMoreForm: paper('zhouqiang', 'safety-2'),
  workSafetyDetail: paper('wujun', 'safety-3'),
  workSafetyMoreDetail: paper('wujun', 'safety-2'),
  jxCardSignUser: { as: 'wujun', params: leader },
}
