import { expect, test } from 'vitest'
import { checkOut, login, openPhone, shutter, told } from '../../../test/e2e/browser'

const name = '220kV泉东线001号杆塔'

test('a tower of a day plan is checked, photographed and left after the stay; the leader finds the visit', async () => {
  const page = await openPhone({ geolocation: { latitude: 36.66, longitude: 117.05 } })
  // this company wants its people to stay for twelve seconds
  await page.route('**/offline/findAllList*', async route => {
    const json = await (await route.fetch()).json()
    json.t.cList.push({ id: 'stay', code: 'qiantui_show_time', value: '0.2', companyId: 'c-jn' })
    await route.fulfill({ json })
  })
  const tap = (label: string | RegExp) => page.getByRole('button', { name: label }).last().click()
  await login(page, 'liwei')
  await page.getByText('人工巡视').first().click()
  await tap(/001-004号正常巡视/)
  const tower = page.locator('[data-screen=towerPatrol] .row', { hasText: name })
  await tower.getByRole('button', { name: '巡视' }).click()

  await tap('杆塔校验')
  await tap('是')
  await tap('获取位置')
  await tap('拍照')
  await shutter(page).click()
  await page.getByAltText('照片', { exact: true }).waitFor()
  await tap('提交')
  await told(page, '杆塔校验成功')

  // the corridor is photographed on the way
  await page.locator('.unit', { hasText: '通道' }).getByRole('button', { name: '拍照' }).click()
  await shutter(page).click()
  await page.getByText('签到后上传').waitFor()
  await tap('拍照签到')
  await shutter(page).click()
  await page.getByText(/距离签退还有0分\d+秒/).waitFor()
  expect(await page.getByRole('button', { name: '签退' }).count()).toBe(0)
  await tap('巡视拍照')
  for (let unit = 0; unit < 3; unit++) await shutter(page).click()
  await tap('完成')
  await page.locator('.unit-photos img').nth(3).waitFor()

  await checkOut(page, '王芳')
  await tower.waitFor({ state: 'detached' })
  await page.getByRole('tab', { name: /已巡视/ }).click()
  await tower.getByText('已完成').waitFor()
  expect(await tower.locator('img').count()).toBe(4)

  const leader = await openPhone()
  await login(leader, 'wangfang')
  await leader.evaluate(() => (window as any).goto('xsTzList', { tjTower: 'l-qd-001' }))
  await leader.locator('.row', { hasText: name }).filter({ hasText: '李伟' }).first().waitFor()
})
