import { expect, test } from 'vitest'
import { checkIn, checkOut, login, openPhone, photographUnits, shutter, told } from '../../../test/e2e/browser'

test('from the login to the check-out, with a problem reported on the way that others find', async () => {
  // the third tower of the 220kV line
  const page = await openPhone({ geolocation: { latitude: 36.662728, longitude: 117.060329 } })
  await login(page, 'liwei')
  const tower = await checkIn(page, '220kV泉东线003号杆塔')

  await page.getByRole('button', { name: '上报', exact: true }).last().click()
  const form = page.locator('[data-screen=defectsUpgradesReport]')
  await form.getByText('220kV泉东线003号杆塔').waitFor()
  await form.getByRole('button', { name: '缺陷', exact: true }).click()
  await form.getByText('缺陷类别').click()
  await page.getByRole('button', { name: '本体缺陷' }).click()
  await form.getByRole('button', { name: '严重', exact: true }).click()
  await form.getByPlaceholder('请输入问题描述...').fill('B相绝缘子伞裙破损')
  await form.getByRole('button', { name: '添加照片' }).click()
  await page.getByRole('button', { name: '相机' }).click()
  await shutter(page).click()
  await form.locator('.photos img').waitFor()
  await form.getByRole('button', { name: '提交' }).click()
  await page.getByText('是否继续上报？').waitFor()
  await page.getByRole('button', { name: '确认' }).click()

  await form.getByText('我的风险').click()
  const found = form.getByRole('button', { name: /220kV泉东线003号杆塔/ })
  await found.getByText('B相绝缘子伞裙破损').waitFor()
  expect(await found.getByText('严重').count()).toBe(1)

  await page.goBack()
  await photographUnits(page)
  await told(page, '巡视图片上传成功')
  await checkOut(page, '王芳')
  await tower.getByText('已完成').waitFor()

  // whoever patrols the tower next sees it too
  const colleague = await openPhone({ geolocation: { latitude: 36.662728, longitude: 117.060329 } })
  await login(colleague, 'wangfang')
  await colleague.evaluate(() => (window as any).goto('riChangXunShi', { item: 'zhouqi' }))
  await colleague.getByRole('button', { name: '缺陷 B相绝缘子伞裙破损', exact: true }).waitFor()
})

test('a report whose answer got lost can be read and not changed, until the signal is back', async () => {
  const page = await openPhone()
  await login(page, 'liwei')
  const item = { id: 'l-qd-003', towerName: '220kV泉东线003号杆塔', basCSection: { basCLine: { xlid: 'l-qd' } } }
  await page.evaluate(params => (window as any).goto('defectsUpgradesReport', params), { item })
  const form = page.locator('[data-screen=defectsUpgradesReport]')
  await form.getByRole('button', { name: '缺陷', exact: true }).click()
  await form.getByText('缺陷类别').click()
  await page.getByRole('button', { name: '本体缺陷' }).click()
  await form.getByRole('button', { name: '严重', exact: true }).click()
  const remarks = form.getByPlaceholder('请输入问题描述...')
  await remarks.fill('B相绝缘子伞裙破损')
  await form.getByRole('button', { name: '添加照片' }).click()
  await page.getByRole('button', { name: '相机' }).click()
  await shutter(page).click()
  await form.locator('.photos img').waitFor()

  await page.route('**/dangerUpgrades/insertDangerous', async route => {
    await route.fetch()
    // a gateway has given up waiting for the server
    await route.fulfill({ status: 504 })
    await page.context().setOffline(true)
  })
  await form.getByRole('button', { name: '提交' }).click()
  await form.getByText('未确认是否已提交').waitFor()
  await remarks.click()
  await page.keyboard.type('ok')
  await form.getByRole('button', { name: '严重', exact: true }).click()
  await told(page, '确认是否已提交后才能修改')
  expect(await remarks.inputValue()).toBe('B相绝缘子伞裙破损')
  // a button may name the record that is meant, to its end
  const button = form.locator('.unconfirmed button').first()
  await button.locator('.van-button__text').evaluate(text => text.append('：今天 220kV泉东线001-006号精细化巡视 李伟'))
  expect((await button.boundingBox())!.width).toBeLessThan(page.viewportSize()!.width)

  await page.context().setOffline(false)
  await page.getByText('是否继续上报？').waitFor()
})
