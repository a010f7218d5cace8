import { form, walkForms } from '../../../test/forms'
import { shownScreen, settled } from '../../../test/client'
import { dgDwShenHeDetailCtrl } from './supervision/dgDwShenHeDetail'

const params = { item: { id: 'jdk-1' }, signing: true }
walkForms([
  [
    "the work leader's signature on a supervision card",
    form({
      as: 'wujun',
      state: 'dgDwShenHeDetail',
      params,
      open: () => dgDwShenHeDetailCtrl(params),
      async fill({ signUser }) {
        await settled(signUser())
        shownScreen()!.params.answer('data:image/png;base64,leader')
      },
      entered: ({ message }) => ({ ...message }),
    }),
  ],
])
