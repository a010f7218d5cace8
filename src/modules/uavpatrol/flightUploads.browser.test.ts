/*
 * Follows flight records from the phone to the demo server: once online throughout, and twice
 * flown without a network and uploaded after it returns. The small locators work on the topmost
 * screen, while `fly`, `goOffline`, `restart` and `goOnlineAndUpload` are the stages from which
 * the tests are built. `goOffline` has to come before `restart`, which expects the offline start
 * screen, and `goOnlineAndUpload` restarts once more before it restores the network. The outcome
 * is checked both on the screens and in what the server received.
 */
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { sentFlights, towerChecks } from '../../../demo/flights/records'
import { downloadAll } from '../../../test/browserDownloads'
import { openState } from '../../../test/browserPhone'
import { demoWorld, filesKept, fromMenu, login, openPhone, shutter, told } from '../../../test/e2e/browser'

/**
 * Opened screens stay in the document below the newest one, so the last is the one in use.
 */
const top = (page: Page) => page.locator('[data-screen]').last()
const tap = (page: Page, name: string | RegExp) => top(page).getByRole('button', { name, exact: true }).click()
/**
 * Looks in the whole page, not in the top screen, for the dialog's button.
 */
const reply = (page: Page, name: string) => page.getByRole('alertdialog').getByRole('button', { name }).click()
const row = (page: Page, text: string | RegExp) => top(page).locator('.row', { hasText: text })
/**
 * `order` has to be a single digit: 2 gives "002号", but 12 would give "0012号".
 */
const tower = (page: Page, order: number) => row(page, `泉东线00${order}号杆塔`)
const tab = (page: Page, name: string) => top(page).getByRole('tab', { name })
const sentOf = (plan: string) => sentFlights(demoWorld()).filter(record => record.dayTaskId === plan)
/**
 * Goes back until one screen is left; the count is read anew after each click.
 */
async function home(page: Page) {
  while ((await page.locator('[data-screen]').count()) > 1) await top(page).getByLabel('返回').click()
}

/**
 * Needs the plan's tower list on top. `mishap` names a switch that is set before the flight is
 * ended.
 */
async function fly(page: Page, orders: number[], way: string, mishap?: string) {
  for (const order of orders) await tower(page, order).locator('strong').click()
  await tap(page, way)
  if (mishap) await page.getByRole('switch', { name: mishap }).click()
  await page.getByRole('button', { name: '结束飞行' }).click()
  // Waits for the first tower only: with "最后一基未飞完" the last of several is not done. The list may
  // still be busy after that, hence the second wait.
  await tower(page, orders[0]).waitFor({ state: 'detached' })
  await page.locator('.shade-busy').waitFor({ state: 'detached' })
}
/** Swipes a row to the left. The browser's own touches would need a second session, which has a network again. */
const uncover = (row: Locator) =>
  row.evaluate(async target => {
    // The finger moves from 300 over 250 to 120, which is 180 pixels to the left.
    for (const [type, clientX] of [
      ['start', 300],
      ['move', 250],
      ['move', 120],
      ['end', 120],
    ] as const) {
      const touch = new Touch({ identifier: 1, target, clientX, clientY: 200 })
      // A lifted finger is no longer among `touches`; it is named in `changedTouches` alone.
      const touches = type === 'end' ? [] : [touch]
      const changed = { touches, changedTouches: [touch], bubbles: true, cancelable: true }
      target.dispatchEvent(new TouchEvent(`touch${type}`, changed))
      // One frame between the events lets the page draw each move before the next arrives.
      await new Promise(requestAnimationFrame)
    }
  })
/**
 * Expects exactly the records to be sent in the list, as it ticks every box. The dialogs after
 * "确定" are left to the caller.
 */
async function uploadAll(page: Page, records: number) {
  await row(page, /杆塔/)
    .nth(records - 1)
    .waitFor()
  // `all()` does not wait for elements, so the rows must be there before the boxes are collected.
  for (const tick of await top(page).locator('.with-tick').getByRole('checkbox').all()) await tick.click()
  await tap(page, '数据上传')
  await reply(page, '确定')
}

/** The pilot downloads his work and goes where there is no network. */
async function goOffline(page: Page) {
  await downloadAll(page)
  // The files must be in place before the network goes, since nothing can be fetched afterwards.
  await filesKept(page)
  await page.context().setOffline(true)
  await openState(page, 'about')
  await reply(page, '进入')
  await page.locator('[data-screen=offlineIndex]').waitFor()
}
async function restart(page: Page) {
  await page.reload()
  await page.locator('[data-screen=offlineIndex]').waitFor()
}
/**
 * `menuPage` is tapped first where the upload button stands on another page of the start screen.
 */
async function goOnlineAndUpload(page: Page, records: number, menuPage?: string) {
  await restart(page)
  if (menuPage) await top(page).getByText(menuPage, { exact: true }).click()
  await tap(page, /机巡上传/)
  // started without a network, the client has not seen it go
  await tap(page, '数据上传')
  await page.getByText('网络连接已经断开,无法上传!').waitFor()
  await reply(page, '确定')
  await page.context().setOffline(false)
  await told(page, '网络连接已经恢复!')
  await uploadAll(page, records)
  await page.getByText('数据上传成功！').waitFor()
  await reply(page, '确定')
}

test('a plan is confirmed and flown; its records go up, and it counts their towers', async () => {
  const page = await openPhone()
  await login(page, 'chenfei')
  await fromMenu(page, '机巡计划')
  const plan = row(page, '001-006号精细化巡视')
  await plan.locator('strong').click()
  for (const [field, value] of Object.entries({ 现场天气: '多云', 现场风力: '2级', 是否影响飞行: '否' })) {
    await top(page).getByText(field, { exact: true }).click()
    await page.getByText(value, { exact: true }).click()
  }
  await tap(page, '无')
  for (const [at, slot] of ['起降场地', '周边环境', '飞行设备'].entries()) {
    await tap(page, new RegExp(slot))
    await shutter(page).click()
    await top(page).getByAltText('照片').nth(at).waitFor()
  }
  await tap(page, '保存')
  await plan.getByText('已确认').click()

  await fly(page, [1], '手动飞行')
  // This flight takes one photo more, which belongs to no part and has to be given one before the
  // upload.
  await fly(page, [2], '手动飞行', '多拍一张，不指定部件')
  await tab(page, '已巡视').getByText('2').click()
  await tower(page, 1).getByText('待上传').click()
  await top(page).getByAltText('照片').nth(2).waitFor()

  await home(page)
  await fromMenu(page, '计划飞行记录')
  await tower(page, 2).getByText('部件未指定').click()
  await tap(page, /未指定部件/)
  await top(page).getByRole('group', { name: '部件库' }).getByRole('button').first().click()
  await top(page).getByText('未指定部件').waitFor({ state: 'detached' })
  await top(page).getByLabel('返回').click()
  await tower(page, 2).getByText('待上传').waitFor()
  await uploadAll(page, 2)
  await reply(page, '是')
  await top(page).getByText('暂无记录').waitFor()
  await tab(page, '已上传记录').click()
  await tower(page, 2).waitFor()
  // No sent photo may lack a part. An empty list of records would pass too, so the wait for tower
  // 2 among the uploaded ones comes first.
  expect(sentOf('dp-8').flatMap(record => record.photos.filter(photo => !photo.partCode))).toEqual([])

  await home(page)
  await fromMenu(page, '机巡计划')
  await plan.getByText('已巡 2/6 基').click()
  await tab(page, '已巡视').getByText('2').click()
  await tower(page, 2).getByText('已上传').click()
  await top(page).getByAltText('照片').nth(3).waitFor()
})

test('a plan is flown without a network, over a restart; after the upload it opens again, done', async () => {
  // The service worker is needed for the later `page.reload()` to bring the app up without a
  // network.
  const page = await openPhone({ serviceWorkers: 'allow' })
  await login(page, 'chenfei')
  const plan = row(page, '002-004号故障特巡')
  await fromMenu(page, '机巡计划')
  await tap(page, '特殊巡视')
  await plan.getByRole('button', { name: /离线/ }).click()
  await reply(page, '是')
  await reply(page, '以后再说')
  await plan.getByText('离线巡视中').waitFor()
  await home(page)
  await goOffline(page)

  await tap(page, /特殊机巡/)
  await plan.click()
  // Tower 2 is finished and tower 3 is not, so the plan stands at 1/3 after the restart.
  await fly(page, [2, 3], '手动飞行', '最后一基未飞完')
  await restart(page)
  await tap(page, /特殊机巡/)
  await plan.getByText('已巡 1/3 基').click()
  await fly(page, [4], '手动飞行')
  await tab(page, '未完成').getByText('1').click()
  await fly(page, [3], '手动飞行')

  await goOnlineAndUpload(page, 3, '记录')
  // Three records of six photos each: the broken-off flight of tower 3 has left neither a record
  // of its own nor a short one.
  expect(sentOf('dp-9').map(record => record.photos.length)).toEqual([6, 6, 6])
  await openState(page, 'flightPlan', { item: '3' })
  await tab(page, '已巡视').click()
  await plan.getByText('已巡 3/3 基').click()
  await tab(page, '已巡视').getByText('3').click()
  await tower(page, 4).getByText('已上传').waitFor()
})

test('a province checks a tower and flies its route again; the cloud gets both, and the plan leaves the phone', async () => {
  const page = await openPhone({ serviceWorkers: 'allow' })
  await login(page, 'gaolin')
  await goOffline(page)
  const plan = row(page, '001-004号精细化巡视')
  await tap(page, /正常机巡/)
  await plan.click()
  await tower(page, 2).getByRole('button', { name: '杆塔校验' }).click()
  await reply(page, '是')
  await tap(page, '获取位置')
  await top(page).getByText('117.05').waitFor()
  await tap(page, /拍照/)
  await shutter(page).click()
  await top(page).getByAltText('照片').waitFor()
  await tap(page, '提交')
  await tower(page, 2).getByText('10米内', { exact: true }).waitFor()
  await fly(page, [1, 2, 3, 4], '自主飞行')

  await restart(page)
  await tap(page, /机巡上传/)
  // The delete button belongs to the row's swipe cell, so the row is swiped aside first.
  await uncover(tower(page, 2))
  const cell = top(page).locator('.van-swipe-cell', { hasText: '泉东线002号杆塔' })
  await cell.getByRole('button', { name: '删除' }).click()
  await reply(page, '确认')
  await tower(page, 2).waitFor({ state: 'detached' })
  await top(page).getByLabel('返回').click()
  await tap(page, /正常机巡/)
  await plan.getByText('已巡 3/4 基').click()
  // Deleting the record put tower 2 back among those to fly: 3/4 becomes 4/4 again, and four
  // records go up.
  await fly(page, [2], '自主飞行')

  await goOnlineAndUpload(page, 4)
  expect(sentOf('dp-10').map(record => record.flightType)).toEqual(['2', '2', '2', '2'])
  // An array in `toMatchObject` must agree in length as well, so this also says that there is
  // exactly one check.
  expect(towerChecks(demoWorld())).toMatchObject([
    { towerId: 'l-qd-002', nowLongitudeGps: '117.05', picture: expect.stringMatching(/./) },
  ])
  // Asks the phone's own database, through a global of the page, whether the plan's row is gone.
  expect(await page.evaluate(`qavdb.count("SELECT count(1) FROM WH_TASK_DAY WHERE id = 'dp-10'")`)).toBe(0)
})
