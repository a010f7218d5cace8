/*
 * Checks that a begun choice of common menus comes back after the client was closed, and that both
 * ways of ending it, discarding and saving, clear the screen's note of that.
 */
import { expect, test } from 'vitest'
import { stack } from '@/core/screens'
import { endClient, keptForm, open } from '../../../test/forms'
import { indexForMoreCtrl } from './indexForMore'

const menus = keptForm('common menus', {
  as: 'liwei',
  state: 'indexForMore',
  open: indexForMoreCtrl,
  // Removing a menu this way sets `deleteFlag`, so `submit(1)` saves even when no menu is left.
  fill({ deleteCommon, menuCommonList }) {
    deleteCommon(menuCommonList.value[0])
  },
  entered: ({ menuCommonList, show }) => [show.value, menuCommonList.value.map(({ id }) => id)],
})

test.each([0, 1] as const)(
  'once the choosing has ended (%d), the screen no longer speaks of what had come back',
  async done => {
    // he came by the home's "添加", and now comes by the menus
    const first = await open({ ...menus, params: { item: 1 } })
    menus.fill(first.ctrl)
    endClient()
    const { ctrl, resumed } = await open(menus)
    expect(resumed).toBeDefined()
    await ctrl.submit(done)
    expect(stack.at(-1)!.life.resumed.size).toBe(0)
  },
)
