import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { downloadAll, loginDataCame } from '../../test/browserDownloads'
import { openState } from '../../test/browserPhone'
import { demoUrl, login, openPhone, told } from '../../test/e2e/browser'

test('what was downloaded is there after a restart, when no server answers', async () => {
  const page = await openPhone()
  await login(page, 'liwei')
  await downloadAll(page)
  await page.route('**/qav/**', route => route.abort())
  await page.reload()
  await page.locator('[data-screen=index]').waitFor()
  await openState(page, 'xunshiPlan_offline', { item: '1' })
  await page.getByText('220kV泉东线001-004号正常巡视').click()
  await page.getByText('220kV泉东线004号杆塔').waitFor()
  await openState(page, 'offLineData')
  await page.getByPlaceholder('请输入杆塔或班组名称').fill('泰泉I线499')
  await page.getByText('500kV泰泉I线499号杆塔').waitFor()
})

const stored = (page: Page) => page.evaluate(`qavdb.count('SELECT count(1) FROM bas_c_tower')`)
async function downloadAgain(page: Page) {
  await page.getByRole('button', { name: '重新下载' }).click()
  await page.getByRole('button', { name: '确定' }).click()
}

test('a large download that is cancelled, or finds the phone full, leaves the old towers', async () => {
  const page = await openPhone()
  await login(page, 'liwei')
  await loginDataCame(page)
  const many = Array.from({ length: 100_000 }, (_, index) => ({ id: `t-${index}`, towerName: '杆塔'.repeat(20) }))
  await page.route('**/offline/getTowerByOffice*', route => route.fulfill({ json: many }))
  await openState(page, 'offLineData')
  await page.getByRole('tab', { name: '可下载' }).click()

  await downloadAgain(page)
  // the tap comes from within the page: from outside it might be too late
  await page.waitForFunction(() => {
    const overlay = document.querySelector('.shade-busy')
    if (!/\d{5}\/100000/.test(overlay?.textContent ?? '')) return false
    overlay!.querySelector('button')!.click()
    return true
  })
  await told(page, '已取消下载')
  expect(await stored(page)).toBe(620)

  await page.reload()
  await page.locator('[data-screen=index]').waitFor()
  const { usage = 0 } = await page.evaluate(() => navigator.storage.estimate())
  const quota = await page.context().newCDPSession(page)
  await quota.send('Storage.overrideQuotaForOrigin', { origin: demoUrl(), quotaSize: usage + 2_000_000 })
  await openState(page, 'offLineData')
  await page.getByRole('tab', { name: '可下载' }).click()
  await downloadAgain(page)
  await told(page, '手机存储空间不足')
  expect(await stored(page)).toBe(620)
})
