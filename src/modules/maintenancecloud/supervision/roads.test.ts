import { recordIn, road } from '../../../../test/roads'
import { dgDwAddRecordCtrl } from './dgDwAddRecord'
import { dgDwShenHeDetailCtrl } from './dgDwShenHeDetail'

const picture = (who: string) => `data:image/png;base64,${who}`
const record = 'POST /overhaul/api/overhaul/saveDgwRecord'

road('a supervisor writes his card', {
  as: 'wujun',
  open: () => dgDwAddRecordCtrl({ item: { dictLabel: '检修', dictValue: '1' } }),
  async fill({ checklist, card, changeContent }) {
    if (!checklist.ready) await checklist.again()
    const [item] = card.dgwProjectList![0].jdContentList!
    if (!item.checked) changeContent(item)
    const signed = { groupTaskId: 'sheet-1', dwCheckUserSign: picture('checker') }
    // the card is written at the site, also on Thursday
    Object.assign(card, signed, { longitude: '117.05', latitude: '36.66', workingPlace: '杆塔下' })
  },
  save: ({ saveRecord }) => saveRecord(),
  record,
  next: ({ changeAll }) => changeAll(),
  changes({ card, changeContent }) {
    // nothing can be ticked before the checklist is there
    if (!card.dgwProjectList!.length) return false
    const item = card.dgwProjectList![0].jdContentList![1]
    if (!item.checked) changeContent(item)
  },
})
road('the work leader signs a supervision card', {
  as: 'wujun',
  open: () => dgDwShenHeDetailCtrl({ item: { id: 'jdk-1' }, signing: true }),
  fill: ({ message }) => (message.workLeaderSign = picture('leader')),
  save: ({ saveRecord }) => saveRecord(),
  record,
  single: true,
  overtakes: world => Object.assign(recordIn(world, 'jdk-1'), { jdStatus: '2', workLeaderSign: picture('colleague') }),
})
