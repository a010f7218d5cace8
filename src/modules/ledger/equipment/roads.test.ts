import { type Road, walkRoads } from '../../../../test/roads'
import { mode } from '../applications/changes'
import { equipmentFormCtrl } from './equipmentForm'
import { kinds } from './kinds'

const roads: Road<ReturnType<typeof equipmentFormCtrl>>[] = [
  {
    name: 'an arrester is entered into the ledger',
    open: () => equipmentFormCtrl(kinds.arrester, { item_detail: { lineId: 'l-tq', show: mode.add } }),
    async fill({ state, record }) {
      if (!state.ready) await state.again()
      Object.assign(record, { name: '新装', towerNo: '001' })
    },
    save: ({ saveData }) => saveData(),
    record: 'POST /dsjBileiqi/saveForDsjBileiqi',
  },
]

walkRoads(roads)
