import { type Road, walkRoads } from '../../../../test/roads'
import { dgDwAddRecordCtrl } from './cards'

const roads: Road<ReturnType<typeof dgDwAddRecordCtrl>>[] = [
  {
    name: 'a supervisor writes his card',
    as: 'wujun',
    from: 'dgDwJdkList',
    open: () => dgDwAddRecordCtrl({ item: { dictLabel: '检修', dictValue: '1' } }),
    async fill({ checklist, card }) {
      if (!checklist.ready) await checklist.again()
      Object.assign(card, { groupTaskId: 'sheet-1', dwCheckUserSign: 'data:image/png;base64,AA' })
    },
    save: ({ saveRecord }) => saveRecord(),
    record: 'POST /overhaul/api/overhaul/saveDgwRecord',
  },
]

walkRoads(roads)
