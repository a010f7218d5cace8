/*
 * Checks the menu search by characters, pinyin and speech, and the history of opened menus. `open`
 * signs in, puts four menus in two groups into `context` and waits for dynamic imports to settle,
 * because `lists` stays undefined until `toPinyin` is set.
 */
import { expect, test, vi } from 'vitest'
import { context } from '@/core/context'
import { locals } from '@/core/locals'
import type { MenuEntry } from '@/core/settings'
import { client, openScreen, settled, shownScreen, signIn } from '../../../test/client'
import * as converter from '@/kit/pick/pinyin'
import { searchCtrl } from './search'

const menu = (id: number, name = `菜单${id}`): MenuEntry => ({ id: `${id}`, name, photo: '', url: 'signList' })
async function open() {
  signIn()
  context.menuList = [
    { id: 'a', name: '巡视', menuListForAPP: [menu(1, '日常巡视'), menu(2, '隐患上报')] },
    { id: 'b', name: '统计', menuListForAPP: [menu(3, '巡视统计'), menu(4, 'KPI考核')] },
  ]
  const { ctrl } = openScreen(searchCtrl)
  await vi.dynamicImportSettled()
  return ctrl
}

// 循时 occurs in no name and is found only by its pinyin, which is that of 巡视. Blank text is trimmed
// to nothing and gives undefined, whereas a search without a hit gives an empty list.
test.each([
  ['巡视', ['日常巡视', '巡视统计']],
  ['xunshi', ['日常巡视', '巡视统计']],
  ['循时', ['日常巡视', '巡视统计']],
  ['kpi', ['KPI考核']],
  ['没有', []],
  ['  ', undefined],
])('%s finds %s', async (text, names) => {
  const ctrl = await open()
  ctrl.text.value = text
  expect(ctrl.lists.value?.map(one => one.name)).toEqual(names)
})

test('without the pinyin converter characters still find their menus', async () => {
  // This has to come before `open`, since the controller asks for the converter as it is created.
  vi.spyOn(converter, 'loadPinyin').mockRejectedValue(new Error('Failed to fetch dynamically imported module'))
  const ctrl = await open()
  ctrl.text.value = '巡视'
  expect(ctrl.lists.value).toHaveLength(2)
})

test('a spoken text is searched for; rubbish from the recogniser changes nothing', async () => {
  const ctrl = await open()
  client.script['16'] = '{"message":"隐患"}'
  await ctrl.voiceSearch()
  expect(ctrl.lists.value?.map(one => one.name)).toEqual(['隐患上报'])
  // No message comes of this, so the text keeps the 隐患 of the call before.
  client.script['16'] = 'alert(1)'
  await ctrl.voiceSearch()
  expect(ctrl.text.value).toBe('隐患')
})

test('the history keeps the last eleven menus, each once, until it is emptied', async () => {
  localStorage.setItem('searchHistoryList', '"rubbish"')
  const ctrl = await open()
  for (let id = 1; id <= 12; id++) ctrl.addHistory(menu(id))
  // Menu 12 met a list of eleven and pushed out menu 1. Menu 5 is already in the list, so opening
  // it adds nothing and leaves it in its place.
  await ctrl.open(menu(5))
  expect(shownScreen()?.name).toBe('signList')
  const stored = () => locals.getObject('searchHistoryList') as MenuEntry[]
  expect(stored().map((one: MenuEntry) => Number(one.id))).toEqual([2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12])
  ctrl.deleteHistory()
  expect(stored()).toEqual({})
  expect(ctrl.searchHistoryList.value).toEqual([])
  await settled()
})
