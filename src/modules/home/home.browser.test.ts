import { test } from 'vitest'
import { login, openPhone, told } from '../../../test/e2e/browser'

test('open a menu, come back, and choose the common menus', async () => {
  const page = await openPhone()
  await login(page, 'liwei')
  const home = page.locator('[data-screen=index]')
  await home.getByText('220kV泉东线#001').waitFor()
  await home.getByRole('button', { name: '搜索功能' }).click()
  await page.getByPlaceholder('输入汉字或拼音查找').fill('daiqian')
  await page.locator('[data-screen=search]').getByRole('button', { name: '待签名' }).click()
  await page.locator('[data-screen=signList]').getByText('台账变更申请1', { exact: true }).waitFor()
  await page.goBack()
  await page.goBack()
  await home.waitFor()

  await home.getByRole('button', { name: '添加' }).click()
  const all = page.locator('[data-screen=indexForMore]')
  await all.getByRole('button', { name: '待签名' }).click()
  await all.getByRole('button', { name: '完成' }).click()
  await told(page, '保存成功！')
  await all.getByRole('button', { name: '返回' }).click()
  await home.getByRole('button', { name: '待签名' }).waitFor()

  // they are the user's, not the phone's
  const other = await openPhone()
  await login(other, 'liwei')
  await other.locator('[data-screen=index]').getByRole('button', { name: '待签名' }).waitFor()
})

test('a manager returns to his own board and finds everything else from there', async () => {
  const page = await openPhone()
  await login(page, 'liuyang')
  await page.reload()
  const board = page.locator('[data-screen=indexForDishi]')
  await board.getByText(/\d%/).first().waitFor()
  await board.getByRole('tab', { name: '更多' }).click()
  await page.locator('[data-screen=indexForMore]').getByRole('button', { name: '待签名' }).click()
  await page.locator('[data-screen=signList]').waitFor()
})
