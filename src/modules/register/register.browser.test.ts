import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { photos, records } from '../../../demo/register/store'
import { openState } from '../../../test/browserPhone'
import { demoWorld, fromMenu, login, openPhone, rowWith, screenOf, shutter } from '../../../test/e2e/browser'

/** Passes the record that waits with that text, and opens it again from among the reviewed. */
async function pass(page: Page, list: Locator, text: string) {
  await rowWith(list, text).click()
  await page.getByRole('button', { name: '通过' }).click()
  await page.getByRole('button', { name: '提交' }).click()
  await page.getByRole('button', { name: '通过' }).waitFor({ state: 'detached' })
  await rowWith(list, text).waitFor({ state: 'detached' })
  await list.getByRole('tab', { name: /已审核/ }).click()
  await rowWith(list, text).click()
}

test('a returned defect is corrected with another photo, and passed by a reviewer', async () => {
  const page = await openPhone()
  await login(page, 'zhouqiang')
  await fromMenu(page, '我的缺陷')
  const mine = screenOf(page, 'defectMyList')
  await rowWith(mine, '220kV泉东线006').getByText('照片看不清部位').click()
  const form = screenOf(page, 'defectXg')
  await form.getByPlaceholder('选好杆塔和分类后自动生成').fill('220kV泉东线006塔身第三段缺螺栓3颗')
  await form.getByRole('button', { name: '添加照片' }).click()
  await page.getByRole('button', { name: '相机' }).click()
  await shutter(page).click()
  await form.locator('.photos img').nth(1).waitFor()
  await form.getByRole('button', { name: '提交' }).click()
  await form.waitFor({ state: 'detached' })
  await rowWith(mine, '220kV泉东线006').waitFor({ state: 'detached' })

  const leader = await openPhone()
  await login(leader, 'wangfang')
  await fromMenu(leader, '登记缺陷审核')
  await pass(leader, screenOf(leader, 'defectShList'), '塔身第三段缺螺栓3颗')
  await screenOf(leader, 'defectMyDetail').locator('.picture-grid img').nth(1).waitFor()
})

test("a provincial pilot reports a hazard with a flight's photo, which stays; it is passed and stands in the history", async () => {
  const page = await openPhone()
  await login(page, 'chenfei', '岱东省电力公司')
  // what the flight app leaves on the phone
  await page.waitForFunction('window.uavdb')
  const file = await page.evaluate<string>(`(async () => {
    const canvas = new OffscreenCanvas(80, 60)
    canvas.getContext('2d').fillRect(0, 0, 40, 60)
    const file = await files.save('flights/DJI_0001.jpg', await canvas.convertToBlob({ type: 'image/jpeg' }))
    await uavdb.run("INSERT INTO olvu_flight_opfile (ID, FILEPATH, SMALLFILE, DJFILENAME) VALUES ('p-1', ?, 'trevofile', 'DJI_0001.jpg')", [file])
    return file
  })()`)
  const item = { id: 'l-qd-003', lineName: '220kV泉东线', towerNo: '003', sdCardPath: '0' }
  await openState(page, 'provinceDangerReport', { item, imgItem: 'p-1,', flightType: '1' })
  const form = screenOf(page, 'provinceDangerReport')
  await form.locator('.photos img').waitFor()
  for (const [level, choice] of [
    ['隐患分类', '异物隐患'],
    ['详细分类', '易漂浮物'],
  ]) {
    await form.getByText(level).click()
    await page.getByRole('button', { name: choice }).click()
  }
  await form.getByPlaceholder('请输入隐患简题').fill('大棚薄膜松脱')
  await form.getByRole('button', { name: '提交' }).click()
  await form.waitFor({ state: 'detached' })
  const [{ id }] = records(demoWorld(), 'hazard')
  expect(photos(demoWorld()).find(photo => photo.opid === id)?.filePath).toContain('DJI_0001.jpg')
  expect(await page.evaluate(`files.read(${JSON.stringify(file)}).then(kept => kept.size)`)).toBeGreaterThan(0)

  const reviewer = await openPhone()
  await login(reviewer, 'gaolin')
  await openState(reviewer, 'provinceHazardShList')
  await pass(reviewer, screenOf(reviewer, 'provinceHazardShList'), '大棚薄膜松脱')
  await screenOf(reviewer, 'provinceHazardMyDetail').locator('.picture-grid img').waitFor()

  await openState(page, 'provinceDangerReport', { item })
  await form.getByText('共1条').click()
  await rowWith(screenOf(page, 'provinceHazardHistoryList'), '大棚薄膜松脱').waitFor()
})
