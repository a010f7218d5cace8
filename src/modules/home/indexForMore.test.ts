/*
 * Checks how an edit of the common menus is saved, refused, cancelled and guarded, and how late
 * menus and the month reach a screen. The edit tests compare the editor's own list, the list in
 * `context` and the request that was sent. While an edit runs, only the editor's list may differ;
 * a successful save brings `context` and the stored list into line with it, and a refused one
 * leaves `context` as it was.
 */
import { beforeEach, expect, test } from 'vitest'
import { context } from '@/core/context'
import { storedList } from '@/core/locals'
import { goHome, goto, leave, stack } from '@/core/screens'
import type { MenuEntry } from '@/core/settings'
import { monthStrip } from '@/kit/dates/monthStrip'
import {
  answer,
  asked,
  opened,
  openScreen,
  settled,
  shownScreen,
  signIn,
  tapQuestion,
  toasts,
} from '../../../test/client'
import { indexForMoreCtrl } from './indexForMore'
import { openMenu } from './openMenu'

const menu = (id: string): MenuEntry => ({ id, name: `菜单${id}`, photo: '', url: `s${id}` })
const save = 'POST /sys/saveMenuForCommon'
/**
 * Gives '3,5' for two menus and '' for an empty or undefined list. The `menuIds` of the request
 * end with a comma instead, as in '3,5,8,'.
 */
const ids = (menus: MenuEntry[] = []) => menus.map(one => one.id).join()
beforeEach(() => {
  signIn()
  context.menuList = [{ id: 'g', name: '巡视', menuListForAPP: ['3', '5', '8'].map(menu) }]
  context.menuListForCommon = ['3', '5'].map(menu)
})
const edit = () => openScreen(() => indexForMoreCtrl({ item: 1 })).ctrl
type Editor = ReturnType<typeof edit>

// After the name come the change, the `menuIds` sent (undefined where no request goes out) and the
// ids left. Removing 3 and 5 above sets `deleteFlag`, so '' is sent; tapping them away below
// leaves the flag at 0, and `submit` drops the edit.
test.each<[string, (editor: Editor) => void, string | undefined, string]>([
  ['nothing changed', () => {}, undefined, '3,5'],
  ['one added', editor => editor.changeMenuStatus(menu('8')), '3,5,8,', '3,5,8'],
  ['one removed', editor => editor.deleteCommon(menu('3')), '5,', '5'],
  ['all removed by their own buttons', editor => ['3', '5'].forEach(id => editor.deleteCommon(menu(id))), '', ''],
  // an emptied list is saved only when it was emptied on purpose
  ['all tapped away below', editor => ['3', '5'].forEach(id => editor.changeMenuStatus(menu(id))), undefined, '3,5'],
])('%s: done saves what was chosen', async (_name, change, sent, left) => {
  const editor = edit()
  change(editor)
  await editor.submit(1)
  expect(asked(save)?.menuIds).toBe(sent)
  expect(editor.show.value).toBe(0)
  expect(ids(editor.menuCommonList.value)).toBe(left)
  expect(ids(context.menuListForCommon)).toBe(left)
  if (sent !== undefined) expect(ids(storedList('menuListForCommon'))).toBe(left)
})

test.each([
  ['the back key', () => leave()],
  ['the way home from what a message has opened above', () => (goto('search'), goHome())],
])('%s asks before it drops an edit', async (_, leaves) => {
  for (const name of ['index', 'indexForMore'] as const) goto(name)
  // The controller gets the life of the topmost screen, so that leaving this screen meets its
  // unsaved edit.
  const { ctrl } = openScreen(() => indexForMoreCtrl({ item: 1 }), stack.at(-1)!.life)
  ctrl.changeMenuStatus(menu('8'))
  await settled(leaves())
  expect(await tapQuestion('继续填写')).toContain('还没有保存')
  expect(shownScreen()?.name).toBe('indexForMore')
})

test('a cancelled edit leaves nothing behind, not even for the next one', async () => {
  const editor = edit()
  editor.deleteCommon(menu('3'))
  expect(editor.isCommon(menu('3'))).toBe(false)
  await editor.submit(0)
  expect(editor.isCommon(menu('3'))).toBe(true)
  expect(ids(context.menuListForCommon)).toBe('3,5')
  // Begins a second edit without a change. Had `reset` left `deleteFlag` at 1, `submit(1)` would
  // send the list.
  await editor.editMenu()
  await editor.submit(1)
  expect(asked(save)).toBeUndefined()
})

test('a refused save keeps the edit and changes nothing else', async () => {
  answer(save, () => 'n')
  const editor = edit()
  editor.changeMenuStatus(menu('8'))
  await editor.submit(1)
  expect(editor.show.value).toBe(1)
  expect(ids(editor.menuCommonList.value)).toBe('3,5,8')
  expect(ids(context.menuListForCommon)).toBe('3,5')
  expect(toasts()).toEqual(['保存失败，请重新编辑！'])
})

test('a feature begins with the present month, also after a strip of another one was turned back', async () => {
  // Each call opens a new strip, so a turned month reaches the next one only from outside the
  // strip; `openMenu` clears `time_year` and `time_month` in `context`.
  const strip = () => openScreen(() => monthStrip()).ctrl
  const thisMonth = strip().time
  await strip().TurnRight()
  expect(strip().time).not.toBe(thisMonth)
  await openMenu({ url: 'monthTaskXiaDa' })
  expect(strip().time).toBe(thisMonth)
})

test('menus that arrive late are shown', async () => {
  // Without a `menuList` the controller calls `loadMenus` itself.
  Object.assign(context, { menuList: undefined, menuListForCommon: [] })
  const ctrl = await opened(indexForMoreCtrl)
  expect(context.menuList?.length).toBeGreaterThan(0)
  expect(ctrl.menuCommonList.value.length).toBeGreaterThan(0)
})
