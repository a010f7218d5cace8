import { enterInto } from '@/kit/form/entries'
import { road, shot } from '../../../../test/roads'
import { scrapOf } from '../../../../demo/equipment/scraps'
import { codeText } from '../../../../demo/equipment/stock'
import { client, shownScreen } from '../../../../test/client'
import { saveSigned } from '../../../../test/signature'
import { bfAddApplyCtrl } from './application'
import { commitCtrl } from './commit'

road('a drone is to be scrapped, with a signature', {
  as: 'chenfei',
  state: 'bfAddApply',
  open: () => bfAddApplyCtrl({}),
  async fill({ draft, files, scan }) {
    enterInto(draft.form.accident, { weatherCondition: '大风' })
    client.script['BarcodeScanner scan'] = { text: codeText(18) }
    while (!draft.form.modelList.length) await scan()
    if (!files.accident.photos.length) await files.accident.put(shot())
  },
  async changes({ draft, files }) {
    enterInto(draft.form, { personLiable: '陈飞' })
    while (files.accident.photos.length < 2) await files.accident.put(shot())
  },
  async next({ draft, files }) {
    enterInto(draft.form, { reason: '另一架' })
    await files.accident.put(shot())
  },
  save: ({ save }) => saveSigned(save),
  record: 'POST /uavMaterialApp/bfSignSave',
})
road('a saved application is handed in', {
  as: 'chenfei',
  open: () => commitCtrl({ item: '1', scrapId: 'ez-5', brief: true }),
  save: ({ commitScrap }) => commitScrap(),
  // refused or not, it leads to the list: the user sees it there
  isDone: () => shownScreen()?.name === 'dsApply' && scrapOf(client.world, 'ez-5')!.status === '1',
  record: 'POST /uavMaterialApp/commitScrap',
  single: true,
})
