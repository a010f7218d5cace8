import { road } from '../../../../../test/roads'
import { transPictureInfoIndexCtrl } from './transPictureInfoIndex'

/** The first of the list. */
let device = ''
const of = ({ screen }: ReturnType<typeof transPictureInfoIndexCtrl>) =>
  screen.rows.find(({ equipId }) => equipId === device)
road('a device is reported to have sent no picture', {
  as: 'sunhao',
  open: transPictureInfoIndexCtrl,
  async fill({ screen }) {
    if (!screen.rows.length) await screen.restart()
    device ||= screen.rows[0].equipId
  },
  async save(ctrl) {
    const row = of(ctrl)
    await (row && ctrl.screen.actions(row).find(({ label }) => label === '上报无图片'))?.tap()
  },
  isDone: ctrl => !!ctrl.screen.rows.length && !of(ctrl),
  record: 'POST /trans/reportXunshiEquip',
  single: true,
})
