import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { openState } from '../../../test/browserPhone'
import { checkOut, demoWorld, login, openPhone, photographUnits, shutter } from '../../../test/e2e/browser'

const shown = (page: Page) => page.locator('[data-screen]:not([inert])')
const button = (page: Page, name: string | RegExp) => shown(page).getByRole('button', { name }).last()
async function tap(page: Page, ...names: (string | RegExp)[]) {
  for (const name of names) await button(page, name).click()
}
async function agree(page: Page, to: string | RegExp, outcome: string) {
  await tap(page, to)
  await page.getByRole('button', { name: '确定', exact: true }).click()
  await page.getByText(outcome).waitFor()
}

test('a task is dispatched, patrolled, seen to be done, changed and ended', async () => {
  const leader = await openPhone()
  await login(leader, 'wangfang')
  async function planRate() {
    await openState(leader, 'monthReport', { item: 'zhouqi' })
    const rate = await button(leader, /输电运维一班/)
      .locator('td')
      .nth(1)
      .innerText()
    await tap(leader, '返回')
    return parseFloat(rate)
  }
  const before = await planRate()
  await openState(leader, 'renwuxiadaIndex')
  await tap(leader, /泉东线重点区段/, '安排', /点击展开/, '#007', '#008', /参与人/, '李伟')
  await agree(leader, '提交', '任务下达成功！')

  const { wdgps, jdgps } = demoWorld().tower('l-qd-007')!
  const lineman = await openPhone({ geolocation: { latitude: Number(wdgps), longitude: Number(jdgps) } })
  await login(lineman, 'liwei')
  await openState(lineman, 'qianDaoTaskList', { item: 'zhouqi' })
  await shown(lineman).locator('.row', { hasText: '泉东线007号杆塔' }).getByRole('button', { name: '巡视' }).click()
  await lineman.getByText('已进入签到范围，可以签到').waitFor()
  await tap(lineman, '拍照签到')
  await shutter(lineman).click()
  await lineman.getByText('已签到，巡视中').waitFor()
  await photographUnits(lineman)
  await checkOut(lineman, '王芳')
  await button(lineman, /泉东线008号杆塔/).waitFor()

  expect(await planRate()).toBeGreaterThan(before)
  await openState(leader, 'olvuJobOpCompleted')
  await tap(leader, /泉东线007号杆塔 已完成 李伟/)
  await expect.poll(() => leader.locator('[data-screen=qianDao] img').count()).toBeGreaterThanOrEqual(3)
  await tap(leader, '返回', '返回')

  await leader.getByRole('tab', { name: '我的发布' }).click()
  await shown(leader).getByText('220kV泉东线(#007,#008)').click()
  await leader.getByText('已巡视 1/2').waitFor()
  await tap(leader, /007号杆塔 已巡视/)
  await expect.poll(() => shown(leader).locator('.picture-grid img').count()).toBe(3)
  await tap(leader, '返回', '修订', /巡视杆塔/, '#007 已完成')
  await leader.getByText('已完成的杆塔不可取消').waitFor()
  await leader.getByRole('button', { name: '确定' }).click()
  await tap(leader, '#008', '#009')
  await agree(leader, '提交', '任务修改成功！')
  await openState(lineman, 'qianDaoTaskList', { item: 'zhouqi' })
  await button(lineman, /泉东线009号杆塔/).waitFor()
  expect(await button(lineman, /泉东线008号杆塔/).count()).toBe(0)

  await shown(leader).getByText('220kV泉东线(-007,-009)').click()
  await agree(leader, '终止', '任务终止成功！')
  await shown(leader)
    .locator('.row', { hasText: /-009\) ?已终止/ })
    .waitFor()
  await openState(lineman, 'qianDaoTaskList', { item: 'zhouqi' })
  await button(lineman, /泉东线011号杆塔/).waitFor()
  expect(await button(lineman, /泉东线009号杆塔/).count()).toBe(0)
})

test('a tower that the daily control takes off is not put back by a change', async () => {
  const page = await openPhone()
  await login(page, 'wangfang')
  await openState(page, 'wodefabu')
  await shown(page).getByText('220kV泉东线-003、004').click()
  await tap(page, '日管控')
  await agree(page, /^删除$/, '删除成功!')
  await tap(page, '返回')
  await page.getByText('已巡视 0/1').waitFor()
  await tap(page, '修订')
  await button(page, /巡视杆塔 #003\W*$/).waitFor()
})

test('a sliding finger ticks each tower of a supervision once', async () => {
  const page = await openPhone({ hasTouch: true })
  await login(page, 'wangfang')
  await openState(page, 'renwuxiadaIndex')
  await page.getByRole('tab', { name: '监察' }).click()
  await tap(page, '110kV东山线', '安排', '#001至#020')
  await button(page, '#007').tap()
  const { x, y, width } = (await button(page, /^#001$/).boundingBox())!
  const touch = await page.context().newCDPSession(page)
  for (let step = 0; step <= 10; step++) {
    const touchPoints = [{ x: x + 10 + (step * width) / 4, y: y + 20 }]
    await touch.send('Input.dispatchTouchEvent', { type: step ? 'touchMove' : 'touchStart', touchPoints })
  }
  await touch.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  const ticked = () => shown(page).getByRole('button', { pressed: true }).allInnerTexts()
  await expect.poll(ticked).toEqual(['#001', '#002', '#003', '#007'])
})

test.each([
  ['1', [] as string[]],
  ['2', ['特殊', '监察', '我的发布']],
  ['3', ['周期', '特殊', '我的发布']],
  ['4', ['周期', '特殊', '监察', '我的发布']],
])('the patrol model %s of the server gives the dispatch home its own tabs', async (value, tabs) => {
  const { settings } = demoWorld()
  const before = settings.XUNSHI_MODEL_ALL
  onTestFinished(() => void (settings.XUNSHI_MODEL_ALL = before))
  settings.XUNSHI_MODEL_ALL = { value }
  const page = await openPhone()
  await login(page, 'wangfang')
  await openState(page, 'renwuxiadaIndex')
  await button(page, tabs.includes('周期') ? /^安排$/ : '安排杆塔').waitFor()
  expect(await shown(page).getByRole('tab').filter({ hasNotText: '月' }).allInnerTexts()).toEqual(tabs)
})
