import { type Road, walkRoads } from '../../../../test/roads'
import { labelText } from '../../../../demo/materials/stock'
import { client } from '../../../../test/client'
import { cargoCkCtrl } from './byLine'

const line = {
  requisitionid: 'ly-5',
  requisitionInfoId: 'ly-5-2',
  materialId: 'wz-damper',
  maaId: 'maa-ly-5-2',
  wId: 'area-1',
  pNum: 2,
  ckswdParams: { id: 'ly-5' },
}
const roads: Road<ReturnType<typeof cargoCkCtrl>>[] = [
  {
    name: 'dampers are issued from a cargo space',
    as: 'tianjing',
    state: 'cargoCk',
    open: () => cargoCkCtrl({ item: line }),
    async fill({ state, scan }) {
      client.script['BarcodeScanner scan'] = { text: labelText(2) }
      if (state.saveCheck) await scan()
      state.entries.ckNum = '2'
    },
    save: ({ save }) => save(),
    record: 'POST /MeterialCKrecord/saveCkRecordByCargo',
  },
]

walkRoads(roads)
