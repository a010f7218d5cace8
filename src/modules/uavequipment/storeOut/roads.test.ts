import { codeText } from '../../../../demo/equipment/stock'
import { client } from '../../../../test/client'
import { road } from '../../../../test/roads'
import { hcChukuCtrl } from './consumables'
import { shebchukuCtrl, yjChukuCtrl } from './devices'

/** The keeper shows one label to the scanner, and then closes it. */
function showLabel() {
  const labels = [codeText(11)]
  client.script['BarcodeScanner scan'] = () => ({ text: labels.shift() ?? '' })
}
road('the devices of a requisition are issued', {
  as: 'tianjing',
  open: () => shebchukuCtrl('er-1'),
  async fill({ rows, scan }) {
    showLabel()
    if (!rows.value.some(row => row.materialList?.length)) await scan()
  },
  photos: 1,
  record: 'POST /uavMaterialApp/saveMaterialCk',
  single: true,
})
road('the consumables of a requisition are issued', {
  as: 'tianjing',
  open: () => hcChukuCtrl('er-5'),
  photos: 1,
  record: 'POST /uavMaterialApp/saveHcCk',
  single: true,
})
road('a drone is issued in an emergency', {
  as: 'tianjing',
  open: yjChukuCtrl,
  async fill({ rows, scan }) {
    showLabel()
    if (!rows.value.length) await scan()
  },
  photos: 1,
  record: 'POST /uavMaterialApp/saveMaterialYjck',
  single: true,
})
