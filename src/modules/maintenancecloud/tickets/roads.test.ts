import { client } from '../../../../test/client'
import { type Road, walkRoads } from '../../../../test/roads'
import { tickets } from '../../../../demo/maintenancecloud/papers'
import { jxTypeOf, ticketAuditCtrl } from './ticketKinds'

const roads: Road<ReturnType<typeof ticketAuditCtrl>>[] = [
  {
    name: 'a maintenance ticket is accepted',
    as: 'wujun',
    from: 'wospLists',
    open() {
      const item = tickets(client.world)[1]
      return ticketAuditCtrl({ item, jxType: jxTypeOf(item) })
    },
    async fill({ state, entered }) {
      if (!state.ready) await state.again()
      entered.signs.kpWorkLeaderSign = { image: 'data:image/png;base64,AA', time: '2026-12-24 09:00:00' }
    },
    save: ({ save, offered }) => save(offered.value[0]),
    record: 'POST /overhaul/api/overhaul/saveOneTicketSign',
  },
]

walkRoads(roads)
