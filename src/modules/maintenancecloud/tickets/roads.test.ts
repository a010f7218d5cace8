import { client, shownScreen } from '../../../../test/client'
import { road, type Road } from '../../../../test/roads'
import { tickets } from '../../../../demo/maintenancecloud/papers'
import { gzpqfCtrl, jxTypeOf, ticketAuditCtrl } from './ticketKinds'

const picture = (who: string) => `data:image/png;base64,${who}`
type Ctrl = ReturnType<typeof ticketAuditCtrl>
const ready = ({ state }: Ctrl) => state.ready || state.again()
const save: Road<Ctrl>['save'] = ctrl => ctrl.save(ctrl.offered.value[0])
/** The issuer signs on a pad. */
function signOnPad() {
  const { name, params } = shownScreen() ?? {}
  if (name === 'gzpSignUser') params!.answer(picture('issuer'))
}

road('a maintenance ticket is accepted', {
  as: 'wujun',
  open() {
    const item = tickets(client.world)[1]
    return ticketAuditCtrl({ item, jxType: jxTypeOf(item) })
  },
  async fill(ctrl) {
    await ready(ctrl)
    ctrl.entered.signs.kpWorkLeaderSign = { image: picture('leader'), time: '2026-12-24 09:00:00' }
  },
  save,
  record: 'POST /overhaul/api/overhaul/saveOneTicketSign',
  single: true,
  overtakes: world =>
    void Object.assign(tickets(world)[1], { ticketStatus: '21', kpWorkLeaderSign: picture('colleague') }),
})
road('a maintenance ticket is issued', {
  as: 'sunhao',
  open: () => gzpqfCtrl({ item: tickets(client.world)[0] }),
  fill: ready,
  save,
  meets: signOnPad,
  // who has started the app again sees the ticket at its next step
  isDone: ({ state, offered }) => state.ready && offered.value[0]?.name !== '签发',
  record: 'POST /overhaul/api/overhaul/saveSignaturePicApp',
  single: true,
  overtakes: world => void Object.assign(tickets(world)[0], { ticketStatus: '2', issuerSign: picture('colleague') }),
})
