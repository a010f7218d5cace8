import { type Road, walkRoads } from '../../../../test/roads'
import { codeText } from '../../../../demo/equipment/stock'
import { client, localFile, settled, shownScreen } from '../../../../test/client'
import { signOnTop } from '../../../../test/signature'
import { bfAddApplyCtrl } from './application'

const roads: Road<ReturnType<typeof bfAddApplyCtrl>>[] = [
  {
    name: 'a drone is to be scrapped, with a signature',
    as: 'chenfei',
    state: 'bfAddApply',
    open: () => bfAddApplyCtrl({}),
    async fill({ draft, files, scan }) {
      await draft.ready()
      draft.form.accident.weatherCondition = '大风'
      client.script['BarcodeScanner scan'] = { text: codeText(18) }
      while (!draft.form.modelList.length) await scan()
      if (!files.accident.photos.length) await files.accident.put(localFile('a.jpg'))
    },
    async save({ save }) {
      const saved = save()
      await settled()
      if (shownScreen()?.name === 'bfSign') await signOnTop()
      else await saved
    },
    record: 'POST /uavMaterialApp/bfSignSave',
  },
]

walkRoads(roads)
