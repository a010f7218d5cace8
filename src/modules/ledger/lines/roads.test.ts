import { type Road, walkRoads } from '../../../../test/roads'
import { taiZhangFormCtrl } from './taiZhangForm'

const roads: Road<ReturnType<typeof taiZhangFormCtrl>>[] = [
  {
    name: 'a line is entered into the ledger',
    from: 'taiZhangList',
    open: () => taiZhangFormCtrl({ show: '0' }),
    async fill({ state, record }) {
      if (!state.ready) await state.again()
      Object.assign(record, { lineName: '110kV新泉线', voltageGrade: '110', status: '1' })
    },
    save: ({ saveData }) => saveData(),
    record: 'POST /taiZhang/saveForTaiZhang',
  },
]

walkRoads(roads)
