import { keptForm } from '../../../test/forms'
import { settled, shownScreen } from '../../../test/client'
import { dgDwShenHeDetailCtrl } from './supervision/dgDwShenHeDetail'

const params = { item: { id: 'jdk-1' }, signing: true }
keptForm("the work leader's signature on a supervision card", {
  as: 'wujun',
  state: 'dgDwShenHeDetail',
  params,
  open: () => dgDwShenHeDetailCtrl(params),
  async fill({ signUser }) {
    await settled(signUser())
    shownScreen()!.params.answer('data:image/png;base64,leader')
  },
  entered: ({ message }) => ({ ...message }),
})
