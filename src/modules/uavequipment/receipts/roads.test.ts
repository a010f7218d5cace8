import { personCode } from '../../../../demo/materials/stock'
import { client } from '../../../../test/client'
import { road } from '../../../../test/roads'
import { saveSigned } from '../../../../test/signature'
import { orderCtrl } from './order'

road('a drone is signed for', {
  as: 'chenfei',
  state: 'qsCkDetail',
  open: () => orderCtrl({ view: 'device', ckId: 'eo-2' }),
  save: ({ sign }) => saveSigned(sign!),
  record: 'POST /uavMaterialApp/saveQsCk',
  single: true,
})
road('a drone is passed on to a colleague', {
  as: 'chenfei',
  state: 'ckOrderDet',
  open: () => orderCtrl({ view: 'passingOn', ckId: 'eo-1' }),
  fill({ state }) {
    client.script['BarcodeScanner scan'] = { text: personCode('u-xuming') }
    return state.ready ? undefined : state.again()
  },
  save: ({ lzQrCode }) => lzQrCode!(),
  record: 'POST /uavMaterialApp/saveMateridalLzYqs',
  single: true,
})
