import { expect, test } from 'vitest'
import { settled } from '../../../test/client'
import { endClient, form, open, walkForms } from '../../../test/forms'
import { indexForMoreCtrl } from './indexForMore'

const menus = form({
  as: 'liwei',
  state: 'indexForMore',
  open: indexForMoreCtrl,
  fill({ deleteCommon, menuCommonList }) {
    deleteCommon(menuCommonList.value[0])
  },
  entered: ({ menuCommonList, show }) => [show.value, menuCommonList.value.map(({ id }) => id)],
})
walkForms([['common menus', menus]])

test('common menus that were begun by 添加 come back by 菜单 too', async () => {
  const { ctrl } = await open({ ...menus, params: { item: 1 } })
  menus.fill(ctrl)
  await settled()
  const entered = menus.entered(ctrl)
  endClient()
  expect(menus.entered((await open(menus)).ctrl)).toEqual(entered)
})
