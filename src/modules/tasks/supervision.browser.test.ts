/*
 * Drives the supervision screens in a browser, from the menu down to single towers and visits.
 * Each test opens its own phones and logs in, so none relies on pages left by another. Screens are
 * found by their `data-screen` attribute, and steps wait for a text of the new screen before they
 * go on where the content matters.
 */
import { expect, test } from 'vitest'
import { checkOut, fromMenu, login, openPhone, photographUnits, shutter, told } from '../../../test/e2e/browser'

test('a task tower that is patrolled leaves the warnings, and its leader finds the visit with its photos', async () => {
  const name = '220kV泉东线001号杆塔'
  // Two phones stay open side by side: the leader's holds the list of warnings while the other
  // user patrols the tower.
  const leader = await openPhone()
  await login(leader, 'wangfang')
  await fromMenu(leader, '日常预警')
  const warnings = leader.locator('[data-screen=richangyujing]')
  await warnings.getByRole('button', { name: /220kV泉东线/ }).click()
  // Proves that the tower is listed before the patrol; without this its absence at the end would
  // show nothing.
  await warnings.getByText(name).first().waitFor()

  const page = await openPhone()
  await login(page, 'liwei')
  await fromMenu(page, '我的逾期')
  const overdue = page.locator('[data-screen=wodeyuqi]')
  await overdue.getByText(name).waitFor()
  await overdue.getByText('特殊巡视', { exact: true }).click()
  await page.locator('[data-screen=wodeyuqi_teshu]').getByText('特殊', { exact: true }).first().waitFor()
  await page.goBack()
  await page.locator('[data-screen=indexForMore]').getByRole('button', { name: '任务待办' }).last().click()
  await page.locator('[data-screen=daiBanForXunShi]').getByText(name).first().click()
  await page.getByText('已进入签到范围，可以签到').waitFor()
  await page.getByRole('button', { name: '拍照签到' }).click()
  await shutter(page).click()
  await page.getByText('已签到，巡视中').waitFor()
  await photographUnits(page)
  await told(page, '巡视图片上传成功')
  await checkOut(page, '王芳')

  // Going back to the lines and opening the line again shows the list as it is after the patrol.
  await warnings.getByRole('button', { name: '返回线路' }).click()
  await warnings.getByRole('button', { name: /220kV泉东线/ }).click()
  // `count` below does not wait, and a list that is still loading would also hold zero matches.
  // Another tower of the line therefore has to appear first.
  await warnings.getByText('220kV泉东线011号杆塔').first().waitFor()
  expect(await warnings.getByText(name).count()).toBe(0)

  await leader.goBack()
  await warnings.getByRole('button', { name: /500kV泰泉I线/ }).waitFor()
  await leader.goBack()
  await leader.locator('[data-screen=indexForMore]').getByRole('button', { name: '巡视记录' }).last().click()
  await leader
    .locator('[data-screen=olvuJobOpCompleted]')
    .getByRole('button', { name: new RegExp(`${name}.*李伟`) })
    .first()
    .click()
  // The photos arrive one by one, so the count is polled until at least three images are there.
  await expect.poll(() => leader.locator('[data-screen=qianDao] img').count()).toBeGreaterThanOrEqual(3)
})

test('the tower query leads to a record of a past month, with its photos', async () => {
  const page = await openPhone()
  await login(page, 'wangfang')
  await fromMenu(page, '巡视查询')
  await page.getByRole('button', { name: /输电运维一班/ }).click()
  await page.getByRole('button', { name: /220kV泉东线/ }).click()
  // it has not been patrolled this month, so all its visits are listed
  await page.getByRole('button', { name: /011号.*未巡视/ }).click()
  await page
    .getByRole('button', { name: /:10.*专业/ })
    .last()
    .click()
  const record = page.locator('[data-screen=qianDao]')
  await record.getByText('2张').waitFor()
  // `naturalWidth` is 0 until an image has loaded, and stays 0 if it fails. Counting the others
  // proves that the pictures are really drawn, not just that their elements exist.
  const drawn = (images: HTMLImageElement[]) => images.filter(image => image.naturalWidth).length
  await expect.poll(() => record.locator('img').evaluateAll(drawn)).toBe(3)
})

test("from the patrol rates down to a station's open towers, and from the home to the department's figures", async () => {
  const page = await openPhone()
  await login(page, 'wangfang')
  await page.getByRole('button', { name: '更多统计' }).click()
  await page.locator('[data-screen=deptTJMore]').getByText('下达率').waitFor()
  await page.goBack()
  await fromMenu(page, '巡视管理')
  await page.getByRole('button', { name: /输电运维二班/ }).click()
  await page.getByRole('button', { name: '全部杆塔' }).click()
  // Answers the question that `openTowers` asks. This is the second button, index 1, so the list
  // opens with `type` "2".
  await page.getByRole('button', { name: '未巡视杆塔' }).click()
  await page
    .locator('[data-screen=xsTowerDetail]')
    .getByText(/110kV东山线\d+号杆塔/)
    .first()
    .waitFor()
})
