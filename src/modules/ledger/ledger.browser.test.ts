import { expect, test } from 'vitest'
import { login, openPhone } from '../../../test/e2e/browser'

test('find a tower in the ledger of its line, correct it, and find it corrected', async () => {
  const page = await openPhone()
  await login(page, 'liwei')
  const goto = (state: string) => page.evaluate(name => (window as any).goto(name), state)
  const shown = page.locator('[data-screen]').last()
  const height = shown.getByLabel('呼称高')
  async function openTowers() {
    await goto('taiZhangList')
    await shown.getByRole('button', { name: /^220kV泉东线/ }).click()
    await page.getByRole('button', { name: '杆塔', exact: true }).click()
  }
  await openTowers()
  await shown.getByRole('button', { name: /筛选/ }).click()
  await page.getByLabel('杆塔编号').fill('042')
  await page.getByLabel('杆塔编号').press('Enter')
  await shown.getByText('220kV泉东线042号杆塔').click()
  expect(await height.inputValue()).toBe('27 m')

  await goto('lineIndexToTowerModify')
  await shown.getByText('220kV泉东线').click()
  await shown.getByPlaceholder('请输入杆塔名称').fill('042')
  await shown.getByText('001号杆塔').waitFor({ state: 'detached' })
  await shown.getByText('220kV泉东线042号杆塔').click()
  await height.fill('31.5')
  await shown.getByRole('button', { name: '保存' }).click()
  await shown.getByText('全选').waitFor()

  // the search is still in force
  await openTowers()
  await shown.getByText('220kV泉东线042号杆塔').click()
  expect(await height.inputValue()).toBe('31.5 m')
})
