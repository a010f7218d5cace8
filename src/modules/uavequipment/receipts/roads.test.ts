import { personCode } from '../../../../demo/materials/stock'
import { client } from '../../../../test/client'
import { type Road, walkRoads } from '../../../../test/roads'
import { saveSigned } from '../../../../test/signature'
import { orderCtrl } from './order'

const roads: Road<ReturnType<typeof orderCtrl>>[] = [
  {
    name: 'a drone is signed for',
    as: 'chenfei',
    from: 'signCircle',
    state: 'qsCkDetail',
    open: () => orderCtrl({ view: 'device', ckId: 'eo-2' }),
    fill: ({ state }) => (state.ready ? undefined : state.again()),
    save: ({ sign }) => saveSigned(sign!),
    record: 'POST /uavMaterialApp/saveQsCk',
    single: true,
  },
  {
    name: 'a drone is passed on to a colleague',
    as: 'chenfei',
    from: 'signCircle',
    state: 'ckOrderDet',
    open: () => orderCtrl({ view: 'passingOn', ckId: 'eo-1' }),
    fill({ state }) {
      client.script['BarcodeScanner scan'] = { text: personCode('u-xuming') }
      return state.ready ? undefined : state.again()
    },
    save: ({ lzQrCode }) => lzQrCode!(),
    record: 'POST /uavMaterialApp/saveMateridalLzYqs',
    single: true,
  },
]

walkRoads(roads)
