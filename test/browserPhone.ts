import { existsSync } from 'node:fs'
import { join } from 'node:path'
import {
  type Browser,
  type BrowserContext,
  type BrowserContextOptions,
  chromium,
  type Page,
  type Request,
} from 'playwright-core'

/** The built client; SITE names another build. */
export const site = process.env.SITE ?? join(import.meta.dirname, '../dist')

/** A phone in a real browser, for the browser tests and for `look`. It reaches this machine only. */
export const launch = (executablePath?: string) => chromium.launch(launchOptions(executablePath))
const installed = ['/usr/bin/chromium-headless-shell', '/usr/bin/chromium'].find(existsSync)
const launchOptions = (executablePath = process.env.CHROMIUM || installed) => ({
  executablePath,
  args: [
    '--use-fake-device-for-media-stream',
    '--use-fake-ui-for-media-stream',
    '--disable-quic',
    // many phones share the processor: none of them makes its code faster in the background
    '--js-flags=--single-threaded,--no-wasm-dynamic-tiering,--liftoff-only',
    '--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE 127.0.0.1, EXCLUDE localhost',
  ],
})

const underWay = new WeakMap<Page, { requests: Set<Request>; changed: number }>()

const usualPhone: BrowserContextOptions = {
  viewport: { width: 390, height: 844 },
  locale: 'zh-CN',
  hasTouch: true,
  geolocation: { latitude: 36.66, longitude: 117.05 },
  permissions: ['geolocation', 'camera', 'microphone'],
  reducedMotion: 'reduce',
}
/**
 * Its storage, camera and position are nobody else's. It keeps no files, as a test could neither route nor count what
 * comes from them; one that reloads without a network gives `{ serviceWorkers: 'allow' }` and waits for `filesKept`.
 */
export const newPhone = async (browser: Browser, options: BrowserContextOptions = {}) =>
  newPage(await browser.newContext({ ...usualPhone, serviceWorkers: 'block', ...options }))
/** A browser of its own that keeps all it has in a folder: closed and started on the same folder, it has it still. */
export const startPhone = async (folder: string, options: BrowserContextOptions = {}) =>
  newPage(await chromium.launchPersistentContext(folder, { ...launchOptions(), ...usualPhone, ...options }))
/** Waits until the client could start without a network: all files of the build have to come. */
export const filesKept = (page: Page) =>
  page.waitForFunction(`navigator.serviceWorker.controller?.state === 'activated'`, null, { timeout: 400_000 })

/** Runs in the page: keeps what toasts, notices and alerts say, as some of them go by themselves. */
const listen = `
  window.told = new Set()
  new MutationObserver(() => document.querySelectorAll('.toasts p, .shade').forEach(one => told.add(one)))
    .observe(document, { childList: true, subtree: true })`
/** Waits until the client has said this; the toast may be gone by now. Each toast or notice counts for one call. */
export const told = (page: Page, text: string) =>
  page.waitForFunction(
    `(one => one && told.delete(one))([...told].find(one => one.textContent.includes(${JSON.stringify(text)})))`,
  )

/** Runs in the page: makes the camera's picture small. A photo of full size costs half a second of processor time. */
const smallCamera = `
  const { getUserMedia } = MediaDevices.prototype
  MediaDevices.prototype.getUserMedia = function ({ video, ...others }) {
    return getUserMedia.call(this, { ...others, video: video && { ...video, width: 480, height: 480 } })
  }`

async function newPage(context: BrowserContext) {
  await context.addInitScript(listen)
  await context.addInitScript(smallCamera)
  const page = await context.newPage()
  page.setDefaultTimeout(120_000)
  const traffic = { requests: new Set<Request>(), changed: 0 }
  underWay.set(page, traffic)
  function ended(request: Request) {
    if (traffic.requests.delete(request)) traffic.changed = Date.now()
  }
  page.on('request', request => {
    // this one stays open until there is a push message
    const isPush = /\/push\?/.test(request.url())
    if (!isPush) traffic.requests.add(request)
  })
  page.on('requestfinished', ended).on('requestfailed', ended)
  page.on('domcontentloaded', () => traffic.requests.clear())
  return page
}

export async function login(page: Page, name: string, city = name === 'gaolin' ? '岱东省电力公司' : '泉城供电公司') {
  await page.getByRole('button', { name: /地市/ }).click()
  await page.getByRole('button', { name: city, exact: true }).click()
  await page.getByPlaceholder('请输入手机号码').fill(name)
  await page.getByPlaceholder('请输入密码').fill('123456')
  await page.getByRole('button', { name: '登录', exact: true }).click()
  await page.locator('[data-screen^=index]').waitFor()
}

/** Waits until nothing is under way and nothing says that it is loading; false when that time does not come. */
export async function atRest(page: Page, patience = 120_000) {
  const traffic = underWay.get(page)!
  const from = Date.now()
  const loading = () =>
    page.evaluate(
      `!!document.querySelector('.shade-busy, [data-screen]:empty') || document.body.innerText.includes('加载中')`,
    )
  while (Date.now() - from < patience) {
    await page.waitForTimeout(50)
    // the page is asked only once its requests have ended: that costs it a layout
    if (traffic.requests.size || Date.now() - Math.max(from, traffic.changed) < 150) continue
    if (!(await loading())) return true
    traffic.changed = Date.now()
  }
  return false
}

export const openState = (page: Page, name: string, params: object = {}) =>
  page.evaluate(`goto(${JSON.stringify(name)}, ${JSON.stringify(params)})`)

/** The phone ends the client, which then starts anew with what it has written down. */
export async function restart(page: Page) {
  const { origin } = new URL(page.url())
  // the back key may still be at work and interrupts this; without the pause each try would interrupt the next
  const pause = () => page.waitForTimeout(1000)
  for (let tries = 0; tries < 10 && !(await page.goto(origin).catch(pause));) tries++
  await page.locator('[data-screen^=index]').waitFor()
  await atRest(page)
}
export const screensOpen = (page: Page) => page.evaluate<number>(`document.querySelectorAll('[data-screen]').length`)
/**
 * Back to a home with nothing over it, or to as many screens as were `open` before; false where the back key did not
 * lead there, and the client started anew.
 */
export async function backHome(page: Page, open = 1) {
  const atHome = async () =>
    (await screensOpen(page)) <= open && !(await page.evaluate(`!!document.querySelector('[data-screen][inert]')`))
  async function pressBack() {
    // the first press may only close what lies over the screen
    for (let press = 0; press < 3 && !(await atHome()); press++) {
      await page.evaluate(`new Promise(done => {
        addEventListener('popstate', () => setTimeout(done, 30), { once: true })
        history.back()
      })`)
    }
    return atHome()
  }
  // from the lowest screen the key leaves the client, and with it this page
  if (await pressBack().catch(() => false)) return true
  await restart(page)
  return false
}
