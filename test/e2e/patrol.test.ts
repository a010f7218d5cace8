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
