import { localFile, settled, tapSheet } from '../../../../test/client'
import { type Road, walkRoads } from '../../../../test/roads'
import { daoxianyjgkCtrl } from './daoxianyjgk'

const roads: Road<ReturnType<typeof daoxianyjgkCtrl>>[] = [
  {
    name: 'a crimped conductor is recorded',
    open: daoxianyjgkCtrl,
    async fill({ draft, chooseLine, changeTower }) {
      await draft.ready()
      if (!draft.form.lineId) {
        const choosing = chooseLine()
        await settled()
        await tapSheet('220kV泉东线')
        await choosing
      }
      if (!draft.form.checked.length) changeTower(draft.form.selectTowers[0])
      while (draft.photos.photos.length < 2)
        await draft.photos.put(localFile(`crimp-${draft.photos.photos.length}.jpg`))
    },
    async changes({ draft }) {
      draft.entered.remarks = '复测合格'
      while (draft.photos.photos.length < 3)
        await draft.photos.put(localFile(`crimp-${draft.photos.photos.length}.jpg`))
    },
    save: ({ submit }) => submit(),
    record: 'POST /xunshi/saveWireCrimpControl',
  },
]

walkRoads(roads)
