import { type Road, walkRoads } from '../../../../test/roads'
import { trainingFormCtrl } from './training'

const roads: Road<ReturnType<typeof trainingFormCtrl>>[] = [
  {
    name: 'a training card is written',
    as: 'wujun',
    from: 'trainingList',
    open: () => trainingFormCtrl({}),
    async fill({ state, card }) {
      if (!state.ready) await state.again()
      Object.assign(card, { groupTaskId: 'sheet-1', trainingContentList: [{ trainingContent: '登高', sortOrder: 1 }] })
    },
    save: ({ save }) => save({ label: '', status: '1' }),
    record: 'POST /overhaul/api/overhaul/saveTrainingCard',
  },
]

walkRoads(roads)
