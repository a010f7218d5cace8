import { codeText } from '../../../../demo/equipment/stock'
import { client, localFile } from '../../../../test/client'
import { road } from '../../../../test/roads'
import { hcRukuCtrl } from './hcRuku'
import { receivingCtrl } from './receiving'

road('batteries are put into store', {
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
  record: 'POST /uavMaterialApp/saveHcRk',
})
road('a drone is put back into store', {
  as: 'tianjing',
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
  record: 'POST /uavMaterialApp/saveShebeiRk',
  single: true,
})
