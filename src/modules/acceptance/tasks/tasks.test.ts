/*
 * Checks the three task screens through their controllers, against a simulated server: the list of
 * tasks, the towers of one task and the defects of one tower. Most of it is about which towers are
 * ticked, since the tower screen either keeps a single tower for its buttons or, with ysStatus
 * "1", collects several to end. The tests compare the ticks, the requests sent and the screen
 * shown afterwards.
 */
import { expect, test } from 'vitest'
import { feedback } from '@/core/feedback'
import { goto, resumes } from '@/core/screens'
import {
  answer,
  asked,
  loseAnswers,
  opened,
  openScreen,
  question,
  settled,
  sheet,
  shownScreen,
  signIn,
  silence,
  tapQuestion,
  tapSheet,
  toasts,
} from '../../../../test/client'
import { tapButton } from '../../../../test/lists'
import type { Task } from './requests'
import { woderenwuForListCtrl } from './woderenwuForList'
import { woderenwuForTowerCtrl } from './woderenwuForTower'
import { woderenwuxqForLineCtrl } from './woderenwuxqForLine'

const task = { id: 'plan-1', planType: '1', panelType: '1', lName: '一组', ysStage: '2' }
const end = 'POST /woderenwu/endTower'
/**
 * Overlays pile up, so the search runs from the end to find the latest one that is marked `still`.
 */
const noticed = () => feedback.overlays.findLast(({ still }) => still)?.text
/**
 * Visits the list before the towers, so that the `back` after a successful ending has the list to
 * return to. The extra fields go both into the params and into the controller.
 */
async function towers(more: Partial<Task> = {}) {
  signIn('yangfan')
  const item = { ...task, ...more }
  goto('woderenwuForList')
  goto('woderenwuForTower', { item })
  const screen = openScreen(() => woderenwuForTowerCtrl({ item }))
  await settled()
  // Gives the tower numbers in the order of the choice, not of the rows.
  return { ...screen, ticked: () => screen.ctrl.ticks!.chosen.map(tower => tower.towerNo).join() }
}

test('the list searches with an encoded text, and opens a task for its ending', async () => {
  signIn('yangfan')
  const ctrl = await opened(woderenwuForListCtrl)
  await tapButton(ctrl.actions(ctrl.rows[0]), '结束验收')
  expect(shownScreen()).toMatchObject({ name: 'woderenwuForTower', params: { item: { id: 'plan-1', ysStatus: '1' } } })
  ctrl.text = '号'
  await ctrl.pull()
  // The text is already percent-encoded in the params: 号 is the UTF-8 bytes E5 8F B7.
  expect(asked('GET /woderenwu/findRenwuForIndex')).toEqual({ userId: 'u-yangfan', towerno: '%E5%8F%B7' })
})

test('the buttons are about the tower that was tapped last, which is forgotten on return', async () => {
  const { ctrl, show, ticked } = await towers()
  // The rows start at tower 001, so index 2 is 003. The second tap on it must not take the choice
  // away, and 002 has made room for it.
  for (const at of [1, 2, 2]) await ctrl.open(ctrl.rows[at])
  expect(ticked()).toBe('003')
  expect(ctrl.tickActions()).toEqual([])
  await tapButton(ctrl.buttons(), '台账')
  expect(shownScreen()).toMatchObject({ name: 'ytyz', params: { lineId: 'l-ds', towerId: 'l-ds-003' } })
  await tapButton(ctrl.buttons(), '上报缺陷')
  const group = { majorType: '1', graveRemarks: '一组', dateSilp: '2' }
  expect(shownScreen()?.params).toMatchObject({ myRTowerItem: { towerId: 'l-ds-003' }, group })
  // The return starts the list anew and clears the current tower. 测量 therefore answers with the
  // notice and opens no sheet.
  await settled(show())
  await tapButton(ctrl.buttons(), '测量')
  expect(noticed()).toBe('请先选择杆塔！')
  expect(sheet()).toBeUndefined()
  expect(ticked()).toBe('')
})

test.each([
  ['1', true],
  ['2', false],
])('in stage %s foundations are measured: %s', async (ysStage, offered) => {
  const { ctrl } = await towers({ ysStage })
  await ctrl.open(ctrl.rows[1])
  await tapButton(ctrl.buttons(), '测量')
  // The foundation check, where it is offered, is the last entry of the sheet.
  expect(sheet()!.at(-1) === '基础检查').toBe(offered)
  await tapSheet('螺栓紧固率')
  expect(shownScreen()).toMatchObject({ name: 'addBoltRate', params: { type: '5', tower: { towerId: 'l-ds-002' } } })
})

test('ending begins with all unfinished towers, each once, and sends them in the order of their entry', async () => {
  const { ctrl, ticked } = await towers({ ysStatus: '1' })
  // The search leaves 001 to 009, of which 001 is already finished. Pulling twice shows that the
  // ticks are rebuilt and not added to: there are 8 numbers, and the later towers ticked by the
  // first load are gone.
  ctrl.text = '00'
  await ctrl.pull()
  await ctrl.pull()
  // The ticks are set by a watcher on the rows, which Vue runs after the change and not during it.
  await settled()
  expect(ticked()).toBe('002,003,004,005,006,007,008,009')
  // Tower 002 is taken out and put back, which moves it to the end; 005 to 009 are taken out. That
  // leaves 003, 004, 002, the order in which the ids are sent.
  for (const at of [1, 1, 4, 5, 6, 7, 8]) await ctrl.open(ctrl.rows[at])
  // 009 stays open: it is the one that the buttons are about, and not what the screen is about
  expect(ctrl.title).toBe('结束验收')
  expect(ctrl.rows.filter(row => ctrl.look(row).right === '当前')).toEqual([ctrl.rows[8]])
  await tapButton(ctrl.tickActions(), '结束 3 基', '确定')
  expect(asked(end)).toEqual({ planId: 'plan-1', towerIds: 'l-ds-003,l-ds-004,l-ds-002' })
  expect(shownScreen()?.name).toBe('woderenwuForList')
})

test('the towers that the user has left out of the ending stay out, also when he has reported a defect or was in another app', async () => {
  const { ctrl, ticked, show } = await towers({ ysStatus: '1' })
  const before = ticked()
  await ctrl.open(ctrl.rows[1])
  const chosen = ticked()
  expect(chosen).not.toBe(before)
  // Eleven minutes in another app: the rows count as in use, so the list is not begun anew under
  // the user's hands.
  await settled(resumes.tell(11 * 60_000))
  expect(ticked()).toBe(chosen)
  // Whenever the rows are loaded again, the unfinished towers are ticked afresh except those that
  // a tap has put into `leftOut`, so the choice comes out the same.
  await settled(show())
  expect(ticked()).toBe(chosen)
})

test('towers whose numbers got no answer are not offered: they would all look the same', async () => {
  // Missing line names are tolerated, but a failed request for the tower numbers fails the whole
  // list.
  answer('GET /olvuLineResistance/chooseTowerNew', () => silence())
  const { ctrl } = await towers({ ysStatus: '1' })
  expect([ctrl.rows.length, ctrl.list.failed]).toEqual([0, true])
  expect(ctrl.ticks!.chosen).toEqual([])
})

test('a refused ending keeps the screen and its choice; none is asked for without a tower', async () => {
  // Any status but "1" counts as refused. The flag then appears twice, as a toast and in a dialog,
  // and the screen is not left.
  answer(end, () => ({ status: '0', flag: '还有缺陷未复检' }))
  const { ctrl } = await towers({ ysStatus: '1' })
  await tapButton(ctrl.tickActions(), '结束 11 基', '确定')
  expect(toasts()).toEqual(['还有缺陷未复检'])
  expect(question()?.text).toBe('还有缺陷未复检')
  expect(shownScreen()?.name).toBe('woderenwuForTower')
  expect(ctrl.ticks!.chosen.length).toBe(11)
  // With nothing ticked the button asks for a tower, and the confirmation does not come up.
  ctrl.ticks!.clear()
  await tapButton(ctrl.tickActions(), '结束 0 基')
  expect(question()?.text).toBe('请选择杆塔')
})

test('towers that were ended without an answer are not shown as open', async () => {
  const { ctrl, ticked } = await towers({ ysStatus: '1' })
  loseAnswers(end)
  await ctrl.open(ctrl.rows[1])
  await settled(tapButton(ctrl.tickActions(), '结束 10 基'))
  await tapQuestion('确定')
  // The ten ended towers come back as finished. The one left open is not ticked again, because the
  // user had taken it out.
  expect(ctrl.rows.filter(row => ctrl.look(row).right !== '已完成')).toEqual([ctrl.rows[1]])
  expect(ticked()).toBe('')
})

test("a tower's defects are those of the user's type of group; the chosen one is checked again", async () => {
  signIn('yangfan')
  const item = { towerId: 'l-ds-003', lineId: 'l-ds' }
  const ctrl = await opened(() => woderenwuxqForLineCtrl({ item, group: { majorType: '1' } }))
  // The request carries the tower and the group's majorType, sent as teamType; the line is not
  // part of it.
  expect(asked('GET /woderenwu/findqxlistbylineId')).toEqual({ towerId: 'l-ds-003', teamType: '1' })
  await tapButton(ctrl.buttons(), '复检')
  expect(noticed()).toBe('请先选择数据！')
  await ctrl.open(ctrl.rows[0])
  await tapButton(ctrl.buttons(), '复检')
  expect(shownScreen()).toMatchObject({ name: 'lineYsFujian', params: { type: '001', item: { id: ctrl.rows[0].id } } })
})
