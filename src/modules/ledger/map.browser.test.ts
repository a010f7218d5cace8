import { expect, test } from 'vitest'
import { login, openPhone, standsStill } from '../../../test/e2e/browser'

test('the map of a line, one of its towers found by name, and its panel', async () => {
  const page = await openPhone()
  await login(page, 'liwei')
  const goto = (state: string) => page.evaluate(name => (window as any).goto(name), state)
  const shown = page.locator('[data-screen]').last()
  await goto('lineList')
  await shown.getByText('500kV泰泉I线').click()
  await shown.getByText('500基').waitFor()
  await shown.locator('.map-ground canvas').first().waitFor()

  await goto('towerTzList')
  await shown.getByText('500kV泰泉I线001号杆塔').click()
  await shown.getByRole('button', { name: '查找杆塔' }).click()
  await page.getByPlaceholder('输入名称查找').fill('泰泉I线042')
  await page.getByText('500kV泰泉I线042号杆塔').click()
  await shown.getByRole('button', { name: '500kV泰泉I线042号杆塔' }).waitFor()
  // the tower stands in the middle of what search and panel leave free; the finger is not exact
  await shown.getByRole('button', { name: '展开' }).click()
  await shown.getByRole('button', { name: '看地图' }).click()
  await standsStill(shown.locator('.map-ground'))
  const search = (await shown.locator('.map-find').boundingBox())!
  const panel = (await shown.locator('.map-panel').boundingBox())!
  await page.mouse.click(195 + 8, (search.y + search.height + panel.y) / 2 + 6)
  await expect.poll(() => shown.locator('.map-info').innerText()).toContain('500kV泰泉I线042号杆塔')
})
