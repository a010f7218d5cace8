import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const paper = (as: string, id: string) => ({ as, params: { item: { id } } })
export const samples: Samples<typeof screens> = {
  wospLists: { as: 'wujun' },
  ticketChangeList: { as: 'sunhao' },
  gzpqf: paper('sunhao', 'ticket-1'),
  gzpsh: paper('wujun', 'ticket-4'),
  twoTicketSh: paper('wujun', 'ticket-2'),
  threeTicketSh: paper('hejing', 'ticket-3'),
  groupTaskList: { as: 'wujun' },
  groupTaskSh: paper('zhouqiang', 'sheet-2'),
  gzpSignUser: { params: { title: '负责人签名', whose: 'user' } },
}
