/*
 * Patrols one channel in a real browser: check-in with a photo, a further photo, and then the
 * finished record in the list of records. The phone is placed at a tower taken from the demo
 * world, so the position stays right when the demo data move.
 */
import { expect, test } from 'vitest'
import { makeWorld } from '../../../demo/world'
import { login, openPhone } from '../../../test/e2e/browser'

test('a channel patrol: check-in with a photo, another photo, and the record that others find', async () => {
  // where the first channel of the 220kV line is checked in
  const { wdgps, jdgps } = makeWorld().tower('l-qd-006')!
  const page = await openPhone({ geolocation: { latitude: Number(wdgps), longitude: Number(jdgps) } })
  await login(page, 'liwei')
  await page.evaluate(() => (window as any).goto('tongdaoXunshiForRenWuList'))
  const channel = page.locator('.row', { hasText: '220kV泉东线001-010通道' })
  await channel.getByRole('button', { name: '巡视' }).click()
  await page.getByRole('button', { name: '拍照签到' }).click()
  const shutter = page.locator('.camera-shutter')
  await shutter.click()
  await page.getByText('已签到，可以拍照').waitFor()

  await page.getByRole('button', { name: '通道拍照' }).click()
  await shutter.click()
  await page.locator('.photos img').waitFor()
  // Several screens can be in the document at once, so the button is narrowed to the one that is
  // visible.
  await page.getByRole('button', { name: '返回' }).locator('visible=true').click()
  await channel.getByText('已签到').waitFor()

  await page.getByText('巡视记录').locator('visible=true').click()
  await page.getByRole('button', { name: /220kV泉东线001-010通道 李伟/ }).click()
  await page.locator('.photos img').waitFor()
  // Two pictures are expected: the one from the check-in and the one taken after it.
  expect(await page.locator('.photos img, .visit-place img').count()).toBe(2)
})
