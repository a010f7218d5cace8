import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  allWorkTicketList: { as: 'xuming' },
  ticketList: { as: 'xuming' },
  jobTicketList: { as: 'xuming' },
  ticketDetail: { as: 'xuming', params: { item: { id: 'ticket-1-final' } } },
  workOrderDetail: { as: 'sunhao', params: { item: { id: 'ticket-2-persion' } } },
  jobTicketDetail: { as: 'xuming', params: { item: { id: 'ticket-3-sign' } } },
  ticketSign: { as: 'xuming', params: { whose: 'user' } },
}
