import { expect, test } from 'vitest'
import { login, openPhone } from '../../test/e2e/browser'

test('choose a deployment, log in, go on after a restart, log out', async () => {
  const page = await openPhone()
  await login(page, 'liwei')
  await page.reload()
  await page.locator('[data-screen=index]').waitFor()
  await page.getByRole('tab', { name: '我的' }).click()
  await page.getByRole('button', { name: '设置' }).click()
  await page.getByText('退出登录').click()
  await page.getByPlaceholder('请输入密码').waitFor()
  await page.reload()
  await page.getByPlaceholder('请输入密码').waitFor()
  expect(await page.evaluate(() => localStorage.getItem('LOCAL_TOKEN_KEY'))).toBeNull()
})

test('a logout closes what is open in other tabs', async () => {
  const page = await openPhone()
  await login(page, 'liwei')
  const other = await page.context().newPage()
  await other.goto(page.url())
  await other.getByRole('tab', { name: '我的' }).click()
  await other.getByRole('button', { name: '设置' }).click()
  await other.getByText('退出登录').click()
  await page.getByPlaceholder('请输入密码').waitFor()
})
