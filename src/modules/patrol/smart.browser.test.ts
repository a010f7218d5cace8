import { expect, test } from 'vitest'
import { visits } from '../../../demo/patrol/patrol'
import { makeWorld } from '../../../demo/world'
import { demoWorld, login, openPhone } from '../../../test/e2e/browser'

const world = makeWorld()
const at = (id: string) => {
  const { wdgps, jdgps } = world.tower(id)!
  return { latitude: Number(wdgps), longitude: Number(jdgps) }
}

test('walking from task to task checks in and out by itself', async () => {
  const page = await openPhone({ geolocation: at('l-ds-001') })
  await login(page, 'zhaolei')
  await page.evaluate(() => (window as any).goto('zhinengqiandao'))
  const now = page.locator('.smart-now')
  await now.getByText('110kV东山线001号杆塔').waitFor()
  await expect.poll(() => visits(demoWorld()).length).toBe(1)
  await page.context().setGeolocation(at('l-ds-006'))
  await now.getByText('还未到达任务杆塔').waitFor()
  await page.context().setGeolocation(at('l-ds-011'))
  await now.getByText('110kV东山线011号杆塔').waitFor()
  await page.getByRole('button', { name: /110kV东山线001号杆塔 已完成/ }).waitFor()
})
