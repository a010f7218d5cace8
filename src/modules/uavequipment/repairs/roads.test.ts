import { type Road, walkRoads } from '../../../../test/roads'
import { codeText } from '../../../../demo/equipment/stock'
import { client, localFile } from '../../../../test/client'
import { addRepairApplyCtrl } from './application'

const roads: Road<ReturnType<typeof addRepairApplyCtrl>>[] = [
  {
    name: 'a drone is to be maintained',
    as: 'chenfei',
    open: () => addRepairApplyCtrl({ repairType: '2' }),
    async fill({ draft, files, scan }) {
      await draft.ready()
      Object.assign(draft.form, { date: '2026-12-20', hwFault: '电机异响' })
      client.script['BarcodeScanner scan'] = { text: codeText(19) }
      while (!draft.form.modelList.length) await scan()
      while (files.photos.photos.length < 2) await files.photos.put(localFile(`shot-${files.photos.photos.length}.jpg`))
    },
    save: ({ zhSave }) => zhSave(),
    record: 'POST /uavMaterialApp/saveRepair',
  },
]

walkRoads(roads)
