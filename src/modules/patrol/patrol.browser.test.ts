import { expect, test } from 'vitest'
import { checkIn, checkOut, login, openPhone, photographUnits, told } from '../../../test/e2e/browser'

test('a whole visit of a tower with two photos', async () => {
  // the first tower of the 220kV line
  const page = await openPhone({ geolocation: { latitude: 36.66, longitude: 117.05 } })
  await login(page, 'liwei')
  const tower = await checkIn(page, '220kV泉东线001号杆塔')
  await photographUnits(page)
  await told(page, '巡视图片上传成功')
  expect(await page.locator('.unit-photos img').count()).toBe(2)
  await checkOut(page, '王芳')
  await tower.getByText('已完成').waitFor()
})

test('photos that the connection would not take are there after a restart, and go up once', async () => {
  const page = await openPhone({ geolocation: { latitude: 36.66, longitude: 117.05 } })
  await login(page, 'wangfang')
  const tower = await checkIn(page, '220kV泉东线002号杆塔')
  const uploads = '**/image/uploadImageForNewURL'
  await page.route(uploads, route => route.abort())
  await photographUnits(page)
  await page.getByRole('button', { name: '确定' }).click()
  await page.getByRole('button', { name: '2个文件还在手机上' }).waitFor()

  await page.unroute(uploads)
  await page.reload()
  await page.locator('[data-screen=index]').waitFor()
  await expect.poll(() => page.getByRole('button', { name: /个文件/ }).count()).toBe(0)
  await page.evaluate(() => (window as any).goto('riChangXunShi', { item: 'zhouqi' }))
  await tower.getByRole('button', { name: '继续巡视' }).click()
  await page.locator('.unit-photos img').nth(1).waitFor()
  expect(await page.locator('.unit-photos').allInnerTexts()).toEqual(['⋯', '⋯'])
})
