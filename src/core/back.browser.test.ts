import { expect, test } from 'vitest'
import { login, openPhone } from '../../test/e2e/browser'

test('the back key closes what lies over a screen, then the screen, and leaves the client from the home', async () => {
  const page = await openPhone()
  await login(page, 'liwei')
  const shown = (name: string) => page.locator(`[data-screen=${name}]`).locator('visible=true').waitFor()
  await page.locator('[data-screen=index]').getByRole('button', { name: '上报', exact: true }).click()
  await page.getByText('选择上报类型').waitFor()
  await page.goBack()
  await page.getByText('选择上报类型').waitFor({ state: 'detached' })
  await shown('index')

  await page.locator('[data-screen=index]').getByText('我的', { exact: true }).click()
  await shown('personalCenter')
  await page.getByRole('button', { name: '设置' }).click()
  await shown('setting')
  await page.goBack()
  await shown('personalCenter')
  await page.goBack()
  await shown('index')

  // after a reload the entries of before lead out, not into screens that are gone
  await page.reload()
  await shown('index')
  await page.evaluate(() => history.back())
  await page.waitForURL('about:blank')
  expect(page.url()).toBe('about:blank')
})
