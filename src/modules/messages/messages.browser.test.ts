import { expect, test } from 'vitest'
import { demoUrl, login, openPhone } from '../../../test/e2e/browser'

test('a message arrives, opens the screen it names, and is read from then on', async () => {
  const page = await openPhone()
  await login(page, 'liwei')
  const content = '导线更换申请等待您签名'
  await fetch(`${demoUrl()}/push/send?${new URLSearchParams({ to: 'liwei', content, urlApp: 'signList' })}`)
  await page.getByRole('alertdialog').getByText(content).waitFor()
  await page.getByRole('button', { name: '查看' }).click()
  await page.locator('[data-screen=signList]').waitFor()

  await page.evaluate(() => (window as any).goto('messageInform'))
  await page.getByRole('tab', { name: '全部' }).click()
  await page.getByText('通知公告').click()
  const message = page.locator('[data-screen=myNews] .row').filter({ hasText: content })
  await message.getByText('已读', { exact: true }).waitFor()
})

test('a forgotten password is set back by e-mail', async () => {
  const page = await openPhone()
  await login(page, 'zhouqiang')
  await page.evaluate(() => (window as any).goto('modify'))
  await page.getByLabel('当前密码').fill('123456')
  await page.getByLabel('新密码', { exact: true }).fill('Forgotten1')
  await page.getByLabel('确认新密码').fill('Forgotten1')
  await page.getByRole('button', { name: '保存' }).click()
  await page.getByRole('button', { name: '确定' }).click()

  await page.getByText('忘记密码').click()
  await page.getByPlaceholder('请输入账号的邮箱').fill('zhouqiang@demo.cn')
  const mail = page.waitForResponse(/sendValidateCode/)
  await page.getByRole('button', { name: '获取验证码' }).click()
  const { code } = await (await mail).json()
  await page.getByPlaceholder('请输入验证码').fill(code)
  await page.getByRole('button', { name: '初始化密码' }).click()
  await login(page, 'zhouqiang')
  expect(await page.evaluate(() => JSON.parse(localStorage.getItem('user')!).loginName)).toBe('zhouqiang')
})
