import { codeText } from '../../../../demo/equipment/stock'
import { client, localFile } from '../../../../test/client'
import { type Road, walkRoads } from '../../../../test/roads'
import { hcRukuCtrl } from './hcRuku'
import { receivingCtrl } from './receiving'

const batteries: Road<ReturnType<typeof hcRukuCtrl>> = {
  name: 'batteries are put into store',
  as: 'tianjing',
  state: 'hcRuku',
  open: hcRukuCtrl,
  async fill({ form, photos }) {
    const battery = { id: 'em-dc3', materialName: 'DC-3 电池', typeName: '电池', materialNum: 2 }
    form.groups = [{ typeName: battery.typeName, modelList: [battery] }]
    if (!photos.photos.length) await photos.put(localFile('a.jpg'))
  },
  async changes({ form, photos }) {
    form.groups[0].modelList[0].materialNum = 3
    while (photos.photos.length < 2) await photos.put(localFile('b.jpg'))
  },
  save: ({ save }) => save(),
  record: 'POST /uavMaterialApp/saveHcRk',
}
const drone: Road<ReturnType<typeof receivingCtrl>> = {
  name: 'a drone is put back into store',
  as: 'tianjing',
  from: 'rkManage',
  open: () => receivingCtrl({ of: 'stock' }),
  async fill({ rows, ticks, scan, photos }) {
    async function show(serial: number) {
      const labels = [codeText(serial)]
      client.script['BarcodeScanner scan'] = () => ({ text: labels.shift() ?? '' })
      await scan()
    }
    if (!photos!.photos.length) await photos!.put(localFile('a.jpg'))
    if (!rows.value.length) await show(18)
    if (!rows.value.length) return
    if (!ticks.hasAll(rows.value[0])) ticks.selectAll(rows.value[0])
    if (!rows.value[0].materialList?.[0].areaId) await show(1)
  },
  async changes({ photos }) {
    while (photos!.photos.length < 2) await photos!.put(localFile('b.jpg'))
  },
  save: ({ save }) => save(),
  record: 'POST /uavMaterialApp/saveShebeiRk',
  single: true,
}

walkRoads([batteries, drone])
