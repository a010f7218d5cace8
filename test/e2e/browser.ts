import { type Browser, type BrowserContextOptions, chromium, type Page } from 'playwright-core'
import { fileURLToPath } from 'node:url'
import { afterAll, beforeAll } from 'vitest'
import { serve } from '../../demo/server'

/** Each file of tests has a demo of its own: what its people do, nobody else's tests see. SITE names another build. */
let demo: Awaited<ReturnType<typeof serve>>
let browser: Browser | undefined
beforeAll(async () => {
  demo = await serve(process.env.SITE ?? fileURLToPath(new URL('../../dist', import.meta.url)), 0)
})
afterAll(async () => {
  await browser?.close()
  demo.close()
})
export const demoUrl = () => demo.url

/** A phone of its own on the demo: its storage, camera and position are nobody else's. */
export async function openPhone(options: BrowserContextOptions = {}): Promise<Page> {
  browser ??= await chromium.launch({
    executablePath: process.env.CHROMIUM || '/usr/bin/chromium',
    args: ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream', '--disable-quic'],
  })
  const context = await browser.newContext({
    viewport: { width: 390, height: 844 },
    locale: 'zh-CN',
    hasTouch: true,
    geolocation: { latitude: 36.66, longitude: 117.05 },
    permissions: ['geolocation', 'camera', 'microphone'],
    ...options,
  })
  const page = await context.newPage()
  page.setDefaultTimeout(15_000)
  await page.goto(demo.url)
  return page
}

export async function login(page: Page, name: string, city = '泉城供电公司') {
  await page.getByRole('button', { name: /地市/ }).click()
  await page.getByRole('button', { name: city, exact: true }).click()
  await page.getByPlaceholder('请输入手机号码').fill(name)
  await page.getByPlaceholder('请输入密码').fill('123456')
  await page.getByRole('button', { name: '登录', exact: true }).click()
  await page.locator('[data-screen=index]').waitFor()
}
