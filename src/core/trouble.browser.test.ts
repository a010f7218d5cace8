import { test } from 'vitest'
import { login, openPhone } from '../../test/e2e/browser'

test('a client whose servers fail one after the other says so and goes on when they are back', async () => {
  const page = await openPhone()
  const said = (text: string) => page.getByRole('status').getByText(text).waitFor()
  await page.route('**/config/services.xml*', route => route.fulfill({ body: '<platform><programs>' }))
  await page.reload()
  await said('地市列表获取失败，请检查网络后重试!')
  await page.unroute('**/config/services.xml*')

  // the deployment gives a request one second
  const settings = { status: '1', t: { system_app_http: '1', system_app_http_timeout: '1000' } }
  await page.route('**/sys/getInitSettings', route => route.fulfill({ json: settings }))
  await login(page, 'liwei')
  const list = '**/flowSign/signList'
  await page.route(list, () => {})
  await page.evaluate(() => (window as any).goto('signList'))
  await said('网络超时，请稍后再试!')
  await page.unroute(list)
  await page.route(list, route => route.fulfill({ body: '<html>login</html>' }))
  const again = page.locator('[data-screen=signList]').getByRole('button', { name: /重试|重新加载/ })
  await again.click()
  await said('服务器返回了无法识别的内容，请稍后再试!')
  await page.unroute(list)
  await again.click()
  await page.getByText('台账变更申请').first().waitFor()
})
