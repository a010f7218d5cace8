import type { Locator } from 'playwright-core'
import { expect, test } from 'vitest'
import { atRest } from '../../../test/browserPhone'
import { login, openPhone, standsStill } from '../../../test/e2e/browser'

test('the channel map: channels and towers, the replay of a track, a layer switched off', async () => {
  // beside the first tower of the 220kV line
  const page = await openPhone({ geolocation: { latitude: 36.66, longitude: 117.05 } })
  await login(page, 'liwei')
  await page.evaluate(() => (window as any).goto('tongdaoXunshiForRenWuList', { item: 'teshu' }))
  await page.locator('.van-tabbar-item', { hasText: '通道地图' }).click()
  await page.getByText(/^通道\d+条$/).waitFor()

  const ground = page.locator('.map-ground')
  /** Taps where the user stands. A map that was still on its way there opened something else: it is led back. */
  const tapMiddle = async (opened: Locator) => {
    const tapped = async () => {
      await page.getByRole('button', { name: '定位' }).click()
      await standsStill(ground)
      const { x, y, width, height } = (await ground.boundingBox())!
      await page.touchscreen.tap(x + width / 2, y + height / 2)
      return opened.waitFor({ timeout: 3000 }).then(
        () => true,
        () => false,
      )
    }
    await expect.poll(tapped).toBe(true)
  }
  await tapMiddle(page.getByRole('button', { name: '220kV泉东线001号杆塔' }))
  await page.getByRole('button', { name: '李伟' }).click()
  await page.getByText('人员信息').waitFor()
  await page.getByRole('button', { name: '查看轨迹>>>' }).click()
  await page.getByText('人员信息').waitFor({ state: 'detached' })
  // the towers around the track have come by then, and only the replay moves
  await atRest(page)
  const before = await ground.screenshot()
  await expect.poll(async () => before.equals(await ground.screenshot())).toBe(false)

  // with the people switched off, only the tower is left there
  await page.getByRole('button', { name: '图层' }).click()
  await page.getByRole('button', { name: '专业' }).click()
  await page.getByRole('button', { name: '图层' }).click()
  await tapMiddle(page.getByText('健康情况:杆塔健康'))
})
