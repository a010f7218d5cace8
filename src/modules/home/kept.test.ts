import { form, walkForms } from '../../../test/forms'
import { indexForMoreCtrl } from './indexForMore'

walkForms([
  [
    'common menus',
    form({
      as: 'liwei',
      state: 'indexForMore',
      open: indexForMoreCtrl,
      fill({ deleteCommon, menuCommonList }) {
        deleteCommon(menuCommonList.value[0])
      },
      entered: ({ menuCommonList, show }) => [show.value, menuCommonList.value.map(({ id }) => id)],
    }),
  ],
])
