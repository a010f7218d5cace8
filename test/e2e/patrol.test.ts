/*
 * Goes through a tower visit in a browser placed at fixed coordinates. The first test signs in
 * with a photo, takes two more, signs out and finds the tower done. The second cuts off the upload
 * after signing in, restarts the client with the connection back, and expects both photos to be
 * sent and still shown in the visit.
 */
import { expect, test } from 'vitest'
import { login, openPhone } from './browser'

test('a whole visit of a tower with two photos', async () => {
  // the first tower of the 220kV line
  const page = await openPhone({ geolocation: { latitude: 36.66, longitude: 117.05 } })
  await login(page, 'liwei')
  await page.evaluate(() => (window as any).goto('riChangXunShi', { item: 'zhouqi' }))
  const tower = page.getByRole('button', { name: /220kV泉东线001号杆塔/ })
  await tower.getByRole('button', { name: '巡视' }).click()
  await page.getByText('已进入签到范围，可以签到').waitFor()
  await page.getByRole('button', { name: '拍照签到' }).click()
  // Names match by substring unless `exact` is set, and 拍照 is also part of 拍照签到 and 巡视拍照.
  const shutter = page.getByRole('button', { name: '拍照', exact: true }).and(page.locator('.camera-shutter'))
  await shutter.click()
  await page.getByText('已签到，巡视中').waitFor()

  await page.getByRole('button', { name: '巡视拍照' }).click()
  await shutter.click()
  await shutter.click()
  await page.getByRole('button', { name: '完成' }).click()
  await page.getByText('巡视图片上传成功').waitFor()
  expect(await page.locator('.unit-photos img').count()).toBe(2)

  // the server wants a visit to last a few seconds
  await page.waitForTimeout(4000)
  await page.getByRole('button', { name: '签退' }).click()
  await page.getByRole('button', { name: '王芳' }).click()
  await page.getByRole('button', { name: /^确定/ }).click()
  await page.getByText('签退成功！').waitFor()
  await tower.getByText('已完成').waitFor()
})

test('photos that the connection would not take are there after a restart, and go up once', async () => {
  const page = await openPhone({ geolocation: { latitude: 36.66, longitude: 117.05 } })
  await login(page, 'wangfang')
  // The button's name depends on the visit: 巡视 begins one, 继续巡视 goes on with one already begun.
  const openTower = async (way: string) => {
    await page.evaluate(() => (window as any).goto('riChangXunShi', { item: 'zhouqi' }))
    await page
      .getByRole('button', { name: /220kV泉东线002号杆塔/ })
      .getByRole('button', { name: way })
      .click()
  }
  await openTower('巡视')
  await page.getByRole('button', { name: '拍照签到' }).click()
  const shutter = page.locator('.camera-shutter')
  await shutter.click()
  await page.getByText('已签到，巡视中').waitFor()
  const uploads = '**/image/uploadImageForNewURL'
  // Set only after signing in, so that just the two photos taken next are refused.
  await page.route(uploads, route => route.abort())
  await page.getByRole('button', { name: '巡视拍照' }).click()
  await shutter.click()
  await shutter.click()
  await page.getByRole('button', { name: '完成' }).click()
  await page.getByRole('button', { name: '确定' }).click()
  await page.getByRole('button', { name: '2个文件还在手机上' }).waitFor()

  // Must come before the reload, or the restarted client would meet the same refusal.
  await page.unroute(uploads)
  await page.reload()
  await page.locator('[data-screen=index]').waitFor()
  // Sending takes its time after the start, so the count is asked again until no button speaks of
  // waiting files.
  await expect.poll(() => page.getByRole('button', { name: /个文件/ }).count()).toBe(0)
  await openTower('继续巡视')
  await page.locator('.unit-photos img').nth(1).waitFor()
  expect(await page.locator('.unit-photos').allInnerTexts()).toEqual(['⋯', '⋯'])
})
