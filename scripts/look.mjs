// Takes a picture of a screen as a phone shows it:
//   node scripts/look.mjs out.png --as liwei --open signList '{"item":"x"}' --tap 待签名 --type 请输入姓名=李伟 --wait 500
// Steps run in the order given. The client is built anew, beside the build of `npm start`; --city picks another deployment.
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { findBrowser, startDemo, tool } from './setup.mjs'

const [out, ...rest] = process.argv.slice(2)
const steps = []
for (const word of rest) word.startsWith('--') ? steps.push([word.slice(2)]) : steps.at(-1).push(word)
const option = (name, fallback) => steps.find(([key]) => key === name)?.[1] ?? fallback

const site = join(tmpdir(), `look-${process.pid}`)
tool('vite/bin/vite.js', ['build', '--logLevel', 'error', '--outDir', site, '--emptyOutDir', '--bypass-lock'])
const { url, stop } = await startDemo(site)

const browser = await chromium.launch({
  executablePath: findBrowser(),
  args: ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'],
})
try {
  const context = await browser.newContext({
    viewport: { width: 390, height: 844 },
    deviceScaleFactor: 1,
    hasTouch: true,
    locale: 'zh-CN',
    geolocation: { latitude: 36.66, longitude: 117.05 },
    permissions: ['geolocation', 'camera', 'microphone'],
  })
  const page = await context.newPage()
  page.setDefaultTimeout(8000)
  page.on('console', message => /error|warn/.test(message.type()) && console.log(`console: ${message.text()}`))
  page.on('pageerror', error => console.log(`error: ${error.message}`))
  await page.goto(url)
  const user = option('as', 'liwei')
  if (user !== 'nobody') {
    await page.getByRole('button', { name: /地市/ }).click()
    await page.getByRole('button', { name: option('city', '泉城供电公司'), exact: true }).click()
    await page.getByPlaceholder('请输入手机号码').fill(user)
    await page.getByPlaceholder('请输入密码').fill('123456')
    await page.getByRole('button', { name: '登录', exact: true }).click()
    await page.locator('[data-screen^=index]').first().waitFor()
  }
  const visible = text => page.getByText(text).locator('visible=true').last()
  for (const [kind, first, second] of steps) {
    if (kind === 'open')
      await page.evaluate(([name, params]) => window.goto(name, params), [first, JSON.parse(second ?? '{}')])
    if (kind === 'tap') await visible(first).click()
    if (kind === 'type')
      await page.getByPlaceholder(first.split('=')[0]).last().fill(first.split('=').slice(1).join('='))
    if (kind === 'run') await page.evaluate(first)
    if (kind === 'shot') await page.screenshot({ path: first })
    await page.waitForTimeout(kind === 'wait' ? Number(first) : 350)
  }
  await page.screenshot({ path: out })
} finally {
  await browser.close()
  stop()
}
