import { expect, test } from 'vitest'
import { downloadAll } from '../../../test/browserDownloads'
import { openState } from '../../../test/browserPhone'
import { login, openPhone } from '../../../test/e2e/browser'

test('a pilot finds the nearest of 100,000 towers on the phone, and the page stays alive', async () => {
  const page = await openPhone()
  await login(page, 'liwei')
  await downloadAll(page)
  await page.evaluate(`qavdb.run(\`WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 100000)
    INSERT INTO bas_c_tower (id, company_id, tower_name, latitude_gps, longitude_gps)
    SELECT 'far-' || i, (SELECT company_id FROM bas_c_tower), '远处' || i, 38 - i % 300 * 0.003, 118 + i / 300 * 0.003 FROM n\`)`)
  await openState(page, 'offlineIndex')
  await page.evaluate(`window.longest = 0; new PerformanceObserver(tasks =>
    tasks.getEntries().forEach(task => (longest = Math.max(longest, task.duration)))).observe({ type: 'longtask' })`)
  await page.getByRole('button', { name: '专业机巡' }).click()
  const rows = page.locator('[data-screen=uavTour_offline] .row')
  await rows.nth(99).waitFor({ state: 'attached' })
  expect(await page.evaluate('longest')).toBeLessThan(500)
  const nearest = /\S+号杆塔/.exec(await rows.first().innerText())![0]
  await rows.first().click()
  await page.getByRole('button', { name: '开始巡视' }).click()
  await page.getByRole('button', { name: '结束飞行' }).waitFor()
  expect(await page.getByText(nearest).count()).toBe(2)
})
