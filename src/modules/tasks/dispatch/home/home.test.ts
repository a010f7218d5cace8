/*
 * Drives the dispatch home and its periodic, special and supervision tabs against a test client
 * that answers requests and records them. A test opens a controller, picks filter entries and
 * ticks rows as a user would, then compares the latest request, the number of requests and the
 * parameters handed to the next screen. The home controller reads the signed-in user, `context`
 * and the saved settings while it is being built, so a test has to set them before it opens the
 * screen.
 */
import { beforeEach, expect, test } from 'vitest'
import { context } from '@/core/context'
import { getNowDate } from '@/core/dates'
import { saveSetting } from '@/core/locals'
import { forgetSession } from '@/core/session'
import type { FilterMenu } from '@/kit/filter/menus'
import { closeChoices, tapChoice } from '../../../../../test/choices'
import {
  answer,
  asked,
  askedAll,
  opened,
  openScreen,
  question,
  settled,
  shownScreen,
  signIn,
  silence,
  toasts,
} from '../../../../../test/client'
import { tapButton } from '../../../../../test/lists'
import { dispatches } from '../requests'
import { periodicTab, specialTab, supervisionTab } from './dispatchTabs'
import { renwuxiadaIndexCtrl } from './renwuxiadaIndex'

const plans = 'GET /task/changeYueDuJiHua'
const lines = 'GET /task/changeXlByDydj'
// `void` makes the hook return undefined; vitest would call a returned function as a cleanup after
// the test.
beforeEach(() => void signIn('wangfang'))

/**
 * `renwuxiadaIndexCtrl` takes no title, yet fits here too, since TypeScript accepts a function
 * with fewer parameters.
 */
const open = <T>(tab: (title: string) => T) => opened(() => tab(''))
async function choose(tab: { menus(): FilterMenu[] }, name: string, ...entries: string[]) {
  // The menus are fetched anew for each choice, and an unknown name throws at once. The entries
  // are tapped in order, so several of them walk down the levels of one menu; the last one may
  // leave the menu open, which is why some callers close it.
  await settled(
    tab
      .menus()
      .find(menu => menu.name === name)!
      .open(),
  )
  for (const entry of entries) await tapChoice(entry)
}

// Model 1 ignores the remembered 3 and opens on 2; model 4 honours it. Model 2 starts on 2 for
// want of a remembered kind. Model 9 offers neither periodic nor supervision tasks, so the tab bar
// stays away altogether, though the kind is still 1.
test.each([
  ['1', 3, 2, [], '特殊任务下达'],
  ['2', undefined, 2, [2, 3, 4], ''],
  ['3', undefined, 1, [1, 2, 4], ''],
  ['4', 3, 3, [1, 2, 3, 4], ''],
  ['9', undefined, 1, [], ''],
] as const)('model %s with the remembered kind %s opens on %s', (model, remembered, kind, tabs, title) => {
  saveSetting('XUNSHI_MODEL_ALL', model)
  context.xunshiType = remembered
  const { ctrl } = openScreen(renwuxiadaIndexCtrl)
  expect(ctrl.kind.value).toEqual(kind)
  expect(ctrl.tabs.map(tab => tab.kind)).toEqual(tabs)
  expect(ctrl.title).toEqual(title)
})

test('whether the user supervises is asked once, and anew for the next user', async () => {
  await open(renwuxiadaIndexCtrl)
  // The first opening has saved 0 for the staff question. That is a value and not undefined, so
  // the second opening reads it and sends nothing.
  expect((await open(renwuxiadaIndexCtrl)).isjiancha.value).toBe(false)
  expect(askedAll('GET /task/checkIsJianchaRenYuan')).toHaveLength(1)
  const { serverUrl } = context
  forgetSession()
  context.serverUrl = serverUrl
  signIn('sunhao')
  // Had the 0 of the first user survived, this opening would neither ask nor turn true.
  expect((await open(renwuxiadaIndexCtrl)).isjiancha.value).toBe(true)
})

test('a level narrows the plans on the phone until the next load, which takes the marks away', async () => {
  const whtaskmonthList = [500, 220, 220].map((dianyadengji, at) => ({ id: `p${at}`, dianyadengji }))
  answer(plans, () => ({ whtaskmonthList }))
  const tab = await open(periodicTab)
  const { screen } = tab
  expect(asked(plans)).toEqual({ monthStr: getNowDate().slice(0, 7), officeId: 'o-1' })
  await choose(tab, '线路', '220kV')
  await closeChoices()
  await choose(tab, '线路', '全部')
  await closeChoices()
  // `tapAll` ticks p1 and p2 but not the 500 kV plan p0: the level still holds after 全部, and the
  // plans have been requested just once.
  screen.ticks!.tapAll()
  expect(screen.ticks!.chosen.map(plan => plan.id)).toEqual(['p1', 'p2'])
  expect(askedAll(plans)).toHaveLength(1)
  expect(asked(lines)).toEqual({ voltageLevel: '' })

  await choose(tab, '设备主人', '李伟')
  // The same owner again causes no further load: the count of 2 is the opening plus the first
  // choice. That load also brought back p0 and dropped the ticks, hence the question on 安排.
  await choose(tab, '设备主人', '李伟')
  expect({ rows: screen.rows.length, loads: askedAll(plans).length }).toEqual({ rows: 3, loads: 2 })
  await tapButton(screen.tickActions(), '安排')
  expect(question()).toMatchObject({ title: '计划任务', text: '请选择月计划？' })

  await choose(tab, '任务类型', '周期巡视')
  await choose(tab, '线路', '220kV', '220kV泉东线')
  expect(asked(plans)).toMatchObject({ manager: 'u-liwei', type: '1', lineId: 'l-qd' })
  // Index 2 exists because picking the line has loaded all three plans again. The rows are tapped
  // in the order 2, 0, but the ids go out in row order as `p0,p2,`.
  for (const at of [2, 0]) screen.ticks!.tap(screen.rows[at])
  await tapButton(screen.tickActions(), '安排')
  const item = {
    month: getNowDate().slice(0, 7),
    workType: '1',
    manager: 'u-liwei',
    selectedYuedujihuaIds: 'p0,p2,',
  }
  expect(shownScreen()).toEqual({ name: 'renwuxiada', params: { item } })
})

test('after a task has gone out the lines are loaded again, without their ticks', async () => {
  const { screen } = await open(specialTab)
  screen.ticks!.tap(screen.rows[0])
  // The tab listens to this shared counter; the new load runs asynchronously and has to settle
  // before its effect is compared.
  dispatches.value++
  await settled()
  expect({ ticked: screen.ticks!.chosen, loads: askedAll(lines).length }).toEqual({ ticked: [], loads: 2 })
})

test('the filter lists are kept only once all three have come', async () => {
  const first = 'POST /task/getDataForJianChaIndex'
  answer('GET /task/changeFuZeRen', silence)
  await open(periodicTab)
  // An empty list counts as having come. The first opening keeps nothing, the second asks for
  // everything again and keeps it, and the third asks nothing: two requests in all.
  answer('GET /task/changeFuZeRen', () => ({ userList: [] }))
  await open(periodicTab)
  await open(periodicTab)
  expect(askedAll(first)).toHaveLength(2)
})

test('special tasks begin with the own team; all teams are asked for by a word, and handed over as none', async () => {
  const tab = await open(specialTab)
  expect(asked(lines)).toEqual({ appFlag: '1' })
  expect(tab.menus()[0].chosen).toBe('输电运维一班')
  expect(tab.screen.rows).toHaveLength(2)
  await choose(tab, '班组', '全部')
  await choose(tab, '电压等级', '110kV')
  expect(asked(lines)).toEqual({ appFlag: '1', officeId: 'alldataquery', voltageLevel: '110' })
  expect(tab.menus()[0].chosen).toBe('')
  tab.screen.ticks!.tap(tab.screen.rows[0])
  await tapButton(tab.screen.tickActions(), '安排通道')
  // The word `alldataquery` is meant for the request alone; the item handed to the next screen
  // carries no `officeId`.
  expect(shownScreen()!.params).toEqual({ item: { lineIds: 'l-ds,' }, type_teshu: 2 })
})

test('supervision by person needs an owner, whose lines come as a bare list', async () => {
  const tab = await open(supervisionTab)
  const arranged = async () => {
    tab.screen.ticks!.tap(tab.screen.rows[0])
    await tapButton(tab.screen.tickActions(), '安排')
    return shownScreen()!.params.item
  }
  expect(await arranged()).toEqual({ lineIds: 'l-tq,' })
  await choose(tab, '电压等级', '220kV')
  await choose(tab, '监察方式', '按人')
  expect(asked(lines)).toEqual({ jianchaxianluFlag: '1' })
  // Without an owner the choice 按人 falls back to supervision by line, which is monitor 2, and a
  // toast says so. With an owner, as below, it is monitor 1.
  expect((await arranged()).monitor).toBe('2')
  expect(toasts()).toEqual(['由于未选择设备主人,本次监察方式默认为按线路监察'])
  await choose(tab, '设备主人', '输电运维二班', '赵磊')
  // Opening another team without picking a person changes nothing: owner and office stay those of
  // 赵磊, `u-zhaolei` and `o-2`.
  await choose(tab, '设备主人', '输电运维一班')
  await closeChoices()
  expect(await arranged()).toEqual({
    lineIds: 'l-ds,',
    monitor: '1',
    manager: 'u-zhaolei',
    officeId: 'o-2',
  })
})
