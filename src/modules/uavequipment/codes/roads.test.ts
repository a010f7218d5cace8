import { type Road, walkRoads } from '../../../../test/roads'
import { codeText } from '../../../../demo/equipment/stock'
import { client } from '../../../../test/client'
import { uavScanBindCtrl } from './binding'

const roads: Road<ReturnType<typeof uavScanBindCtrl>>[] = [
  {
    name: 'a drone gets its code',
    as: 'tianjing',
    open: uavScanBindCtrl,
    async fill({ newTask, scan }) {
      client.script['BarcodeScanner scan'] = { text: codeText(7) }
      if (!newTask.qrCode) await scan()
      Object.assign(newTask, { materialModelName: 'FX-200 四旋翼', modelId: 'em-fx2' })
    },
    save: ({ save }) => save(),
    record: 'POST /uavMaterialApp/saveMaterialBind',
  },
]

walkRoads(roads)
