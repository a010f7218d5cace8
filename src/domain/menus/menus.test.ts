/*
 * Checks where patrol tabs and menu entries lead, what is remembered on the way and what stays on
 * the screen stack. The patrol tests save a model, build the strip, tap it, and then read the
 * stack, `context` and the `tiaozhanPage` entry of `locals`. The model has to be saved before the
 * strip is built, because the tabs get their targets at that moment. The later tests drive the
 * home boards and menus, and read native calls and toasts from the test client.
 */
import { expect, test } from 'vitest'
import { context } from '@/core/context'
import { locals, saveSetting } from '@/core/locals'
import { back, goto, gotoNamed, type Life, screen, stack } from '@/core/screens'
import { replaceTable } from '@/core/screenTable'
import { answer, client, openScreen, settled, shownScreen, signIn, toasts } from '../../../test/client'
import { openMenu } from '@/modules/home/openMenu'
import type { Strip } from '@/kit/screen/strip'
import { menuOfBottomCtrl, patrolFromMenu } from './patrolMenu'
import { menuProvinceBottomCtrl } from '@/modules/home/provinceMenu'

/**
 * `menuOfBottomCtrl` gives false where no tab leads to the screen; the cast hides that, so a test
 * of this case has to check the result for truth before it taps.
 */
const patrolStrip = (life?: Life) => openScreen(() => ({ strip: menuOfBottomCtrl() }), life).ctrl.strip as Strip

// Model 2 has only supervision by task: `zhouqi` then opens `riChangXunShi` and `jiancha` opens
// `qianDaoTaskList`.
test.each([
  ['1', 'riChangXunShi', 'riChangXunShi'],
  ['2', 'riChangXunShi', 'qianDaoTaskList'],
  ['3', 'qianDaoTaskList', 'riChangXunShi'],
  ['4', 'qianDaoTaskList', 'qianDaoTaskList'],
])('patrol model %s leads the periodic tab to %s and the supervision tab to %s', (model, zhouqi, jiancha) => {
  saveSetting('XUNSHI_MODEL_ALL', model)
  const { tap } = patrolStrip()
  tap('zhouqi')
  expect(shownScreen()).toEqual({ name: zhouqi, params: { item: 'zhouqi' } })
  tap('jiancha')
  expect(shownScreen()).toEqual({ name: jiancha, params: { item: 'jiancha' } })
  // Both taps write the same entry, so the supervision tab has replaced the periodic one.
  expect(locals.getObject('tiaozhanPage')).toEqual({ type: 'jiancha', url: jiancha, param: 'jiancha' })
})

// With no valid model the periodic and supervision tabs get no `url`, while the special patrol has
// a fixed one and still opens.
test('without a patrol model the tabs that need it open and remember nothing', () => {
  const { tap } = patrolStrip()
  tap('zhouqi')
  expect(shownScreen()).toBeUndefined()
  expect(locals.getObject('tiaozhanPage')).toEqual({})
  tap('teshu')
  expect(shownScreen()?.name).toBe('qianDaoTaskList')
})

test('the strip marks the list that is open, and tabs do not pile up on the way back', () => {
  saveSetting('XUNSHI_MODEL_ALL', '1')
  goto('index')
  goto('riChangXunShi')
  const strip = () => patrolStrip(stack.at(-1)!.life)
  const first = strip()
  expect(first.selected).toBe('zhouqi')
  first.tap('xunshijilu')
  const records = strip()
  expect(records.selected).toBe('xunshijilu')
  expect(context.xunshiurl).toBe('xunshijilu')
  const before = stack.at(-1)
  records.tap('xunshijilu')
  expect(stack.at(-1)).toBe(before)
  // The records took the place of the daily list instead of being put on top of it, so one step
  // back reaches `index`.
  expect(stack.map(open => open.name)).toEqual(['index', 'olvuJobOpCompleted'])
  // opened from a menu, the daily list is not taken for the records that were open last
  goto('riChangXunShi')
  // In model 1 two tabs lead to this list, and `zhouqi` comes first.
  expect(strip().selected).toBe('zhouqi')
  // elsewhere the last tab is still known
  expect(patrolStrip().selected).toBe('xunshijilu')
})

// In model 2 supervision goes to the task list, so `riChangXunShi` opened with `jiancha` matches
// no tab and gets no strip.
test.each([
  ['1', 'riChangXunShi', 'zhouqi', true],
  ['2', 'riChangXunShi', 'jiancha', false],
  ['3', 'riChangXunShi', 'zhouqi', false],
  ['3', 'qianDaoTaskList', 'zhouqi', true],
] as const)('in patrol model %s the strip stands on %s %s: %s', (model, list, item, leads) => {
  saveSetting('XUNSHI_MODEL_ALL', model)
  gotoNamed(list, item && { item })
  expect(!!patrolStrip(stack.at(-1)!.life)).toBe(leads)
})

// In model 3 a remembered `jiancha` leads to the daily list, not to the tasks, so the choice falls
// back to `zhouqi`; in model 1 only `teshu` is left.
test.each([
  ['1', '', 'teshu'],
  ['3', '', 'zhouqi'],
  ['4', 'jiancha', 'jiancha'],
  ['3', 'jiancha', 'zhouqi'],
] as const)('in model %s the menu of tasks opens, after the tab "%s", with %s', (model, lastTab, item) => {
  saveSetting('XUNSHI_MODEL_ALL', model)
  if (lastTab) patrolStrip().tap(lastTab)
  expect(patrolFromMenu()).toBe(item)
})

test('the board is marked again when it is back in front', async () => {
  const { ctrl, cover, show } = openScreen(() => menuProvinceBottomCtrl())
  void ctrl.tap('more')
  cover()
  await settled()
  expect(ctrl.selected).toBe('more')
  expect(shownScreen()?.name).toBe('indexForMore')
  show()
  expect(ctrl.selected).toBe('data')
})

test('a menu opens its screen, its native page, or says that there is none', async () => {
  const me = signIn('chenfei')
  // Echoing the requested user id lets the expectation below prove who was asked for; the answer's
  // type 1 must reach the native page as 3.
  answer('GET /passageway/getConfigure', ({ userId }) => ({ t: { owner: userId, type: 1 } }))
  await openMenu({ url: 'uavTongdao' })
  await openMenu({ url: 'uavScreenView' })
  const sent = client.native.map(([, , [type, json]]) => [type, JSON.parse(json as string)])
  expect(sent).toEqual([
    ['250', { owner: me.id, type: 3 }],
    ['luping88', expect.objectContaining({ id: me.id })],
  ])
  replaceTable({ signList: screen(() => Promise.reject(new Error('not drawn'))) })
  await openMenu({ url: 'signList' })
  expect(shownScreen()?.name).toBe('signList')
  await openMenu({ url: 'nowhere' })
  expect(shownScreen()?.name).toBe('signList')
  expect(toasts()).toEqual(['该功能暂未开放'])
})

test("a manager's board that is opened from a menu leads back to the home; where the board is the home, it stays one", async () => {
  for (const home of ['index', 'indexForDishi'] as const) {
    goto(home)
    goto('indexForMore')
    await openMenu({ url: 'indexForDishi' })
    expect(stack[0].name).toBe(home)
  }
  // The second round began with the board as home, so opening it from the menu must not add a
  // second copy.
  expect(stack).toHaveLength(1)
  goto('index')
  await openMenu({ url: 'indexForDishi' })
  expect(shownScreen()?.params).toEqual({ board: 'dishi' })
  back()
  expect(shownScreen()?.name).toBe('index')
})
