import { road } from '../../../../test/roads'
import { codeText } from '../../../../demo/equipment/stock'
import { client, localFile } from '../../../../test/client'
import { addNewAreaCtrl, uavMaterialAreaCtrl } from './areas'
import { uavScanBindCtrl } from './binding'
import { materialInsuranceCtrl } from './insurance'

const showFreeCode = () => (client.script['BarcodeScanner scan'] = { text: codeText(7) })
road('a drone gets its code', {
  as: 'tianjing',
  open: uavScanBindCtrl,
  async fill({ newTask, scan }) {
    showFreeCode()
    if (!newTask.qrCode) await scan()
    Object.assign(newTask, { materialModelName: 'FX-200 四旋翼', modelId: 'em-fx2' })
  },
  changes: ({ newTask }) => (newTask.remarks = '备用机'),
  record: 'POST /uavMaterialApp/saveMaterialBind',
  single: true,
})
road('a location gets its code', {
  as: 'tianjing',
  state: 'uavMaterialArea',
  open: uavMaterialAreaCtrl,
  async fill({ form, scan }) {
    showFreeCode()
    if (!form.qrCodeName) await scan()
    Object.assign(form, { id: 'ea-8', areaName: '顶层左' })
  },
  changes: ({ form }) => (form.remark = '靠窗'),
  record: 'POST /uavMaterialApp/saveArea',
  single: true,
})
road('a new location is made, with its code', {
  as: 'tianjing',
  state: 'addNewArea',
  open: () => addNewAreaCtrl({}),
  async fill({ form, scan }) {
    showFreeCode()
    if (!form.qrCodeName) await scan()
    Object.assign(form, { id: 'es-3', areaName: '新左', columnNo: '4', rowNo: '4' })
  },
  changes: ({ form }) => (form.remark = '靠窗'),
  record: 'POST /uavMaterialApp/saveAreaForCode',
  single: true,
})
road('the insurance of a drone is written down', {
  as: 'tianjing',
  open: () => materialInsuranceCtrl('SN2600021'),
  async fill({ form, documents }) {
    Object.assign(form, { insuranceNo: 'PD-1', sDate: '2027-01-01' })
    if (!documents.photos.length) await documents.put(localFile('policy.pdf'), { source: 'document' })
  },
  async changes({ form, documents }) {
    form.insuranceNo = 'PD-2'
    while (documents.photos.length < 2) await documents.put(localFile('list.pdf'), { source: 'document' })
  },
  record: 'POST /uavMaterialApp/saveInsurance',
  untold: 'insurances are listed only for a device under repair',
})
