import { settled, tapSheet } from '../../../../test/client'
import { road } from '../../../../test/roads'
import { daoxianyjgkCtrl } from './daoxianyjgk'

road('a crimped conductor is recorded', {
  open: daoxianyjgkCtrl,
  async fill({ draft, chooseLine, changeTower }) {
    if (!draft.form.lineId) {
      const choosing = chooseLine()
      await settled()
      await tapSheet('220kV泉东线')
      await choosing
    }
    if (!draft.form.checked.length) changeTower(draft.form.selectTowers[0])
  },
  photos: 2,
  changes: ({ draft }) => (draft.entered.remarks = '复测合格'),
  record: 'POST /xunshi/saveWireCrimpControl',
})
