import { cpSync, mkdtempSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { serve } from '../../demo/server'
import { atRest, filesKept, login, openState, site, startPhone } from '../../test/browserPhone'
import { openPhone } from '../../test/e2e/browser'
import { allStates } from '../../test/states'

/** A copy of the built client on a server of its own, and a browser that can be closed and started again. */
async function setUp() {
  const folder = mkdtempSync(join(tmpdir(), 'start-'))
  const served = join(folder, 'site')
  cpSync(site, served, { recursive: true })
  const demo = await serve(served, 0)
  let page: Page | undefined
  const stopServer = () => (demo.close(), demo.server.closeAllConnections())
  onTestFinished(async () => {
    await page?.context().close()
    stopServer()
    rmSync(folder, { recursive: true })
  })
  async function restart({ offline = false, query = '' } = {}) {
    await page?.context().close()
    page = await startPhone(join(folder, 'browser'), { offline })
    // a page that comes from kept files is not told by the tests' switch
    if (offline) await page.addInitScript(`Object.defineProperty(navigator, 'onLine', { value: false })`)
    await page.goto(demo.url + query)
    return page
  }
  const first = await restart()
  await login(first, 'liwei')
  await filesKept(first)
  return { first, restart, stopServer, served, demo }
}
const title = (page: Page) => page.locator('[data-screen]:visible h1').textContent()
const keptFiles = (page: Page) =>
  page.evaluate(async () => {
    const stores = await Promise.all((await caches.keys()).map(name => caches.open(name)))
    return (await Promise.all(stores.map(store => store.keys()))).flat().map(({ url }) => new URL(url).pathname)
  })

test('without a network, after a restart, the offline screens, the camera and the database open', async () => {
  const { first, restart, stopServer, demo } = await setUp()
  const states = (await allStates()).filter(state => state.offline)
  expect(states.length).toBeGreaterThan(10)
  for (const { prepare } of states) await prepare(first, demo.world)
  stopServer()

  let page = await restart({ offline: true })
  await page.getByText('网络已经断开，是否进入离线模式').waitFor()
  // the menus of the last time, with the address of the static server that was kept
  await page.locator('.menu-grid img').first().waitFor({ state: 'attached' })
  const icons = await page.locator('.menu-grid img').evaluateAll(all => all.map(icon => icon.getAttribute('src')))
  expect(icons.length).toBeGreaterThan(8)
  expect(icons.filter(icon => !icon?.startsWith(`${demo.url}/static/`))).toEqual([])
  await page.getByRole('button', { name: '进入' }).click()
  await page.locator('[data-screen=offlineIndex]').waitFor()

  page = await restart({ offline: true, query: '/?from=link' })
  const faults: string[] = []
  page.on('pageerror', error => faults.push(error.message))
  page.on('requestfailed', request => request.url().includes('/assets/') && faults.push(request.url()))
  await page.getByRole('button', { name: '任务巡视' }).waitFor()
  expect(await page.locator('[data-screen]').count()).toBe(1)
  expect(await page.locator('.toasts p').allTextContents()).toEqual([])

  for (const { name, params } of states) {
    await openState(page, name, params(demo.world))
    expect.soft(await atRest(page), `${name} comes to rest`).toBe(true)
    expect.soft(await page.locator(`[data-screen=${name}]:visible h1`).count(), name).toBe(1)
    expect.soft(await page.getByRole('alertdialog').allInnerTexts(), name).toEqual([])
    await openState(page, 'index')
  }
  await openState(page, 'offLineData')
  await page.getByText('001号杆塔').first().waitFor()
  await openState(page, 'rgJiaoyanTower_offline', { item: { id: 'row-1', tower_id: 'l-qd-001' } })
  await page.getByRole('button', { name: /拍照/ }).click()
  await page.locator('.camera-shutter').click()
  await page.locator('[data-screen]:visible img[src^="blob:"]').waitFor()
  expect(faults).toEqual([])
})

test('the files of the build are kept, all but those of the globe, and nothing that a server has answered', async () => {
  const { first: page, served, demo } = await setUp()
  await page.reload()
  await atRest(page)
  const kept = await keptFiles(page)
  const all = readdirSync(served, { recursive: true, encoding: 'utf8' })
  // the globe is of no use without its server, and larger than all the rest
  const built = all.filter(file => file.includes('.') && !file.startsWith('globe/'))
  expect([...kept, '/sw.js'].sort()).toEqual(built.map(file => `/${file}`).sort())

  const devtools = await page.context().newCDPSession(page)
  expect((await devtools.send('Page.getInstallabilityErrors')).installabilityErrors).toEqual([])
  for (const path of ['/installation.json', '/config/services.xml'])
    expect((await page.goto(demo.url + path))?.fromServiceWorker(), path).toBe(false)
})

test('the styles of the login come once, below those of the screens that build on them', async () => {
  const page = await openPhone()
  await login(page, 'liwei')
  await atRest(page)
  const sheets = await page.evaluate(() => [...document.styleSheets].map(sheet => sheet.href ?? 'of the page'))
  expect(sheets[0]).toBe('of the page')
  expect(sheets.join()).toContain('/home-')
  expect(sheets.join()).not.toContain('/login-')
})

/** Puts another release on the server: it has another title, and every script of the old one is gone. */
function release(served: string, name: string) {
  const assets = join(served, 'assets')
  const renamed = (text: string) => text.replace(/(-[\w-]{8})(\.r\d)?\.js\b/g, `$1.${name}.js`)
  const rewrite = (file: string, more = (text: string) => text) =>
    writeFileSync(file, more(renamed(readFileSync(file, 'utf8'))))
  for (const file of readdirSync(assets).filter(file => file.endsWith('.js'))) {
    rewrite(join(assets, file))
    renameSync(join(assets, file), join(assets, renamed(file)))
  }
  rewrite(join(served, 'index.html'), text => text.replace(/<title>.*</, `<title>${name}<`))
  rewrite(join(served, 'sw.js'), text => text.replace(/","url":"index\.html"/, `${name}$&`))
}
/**
 * Comes back to the app until it is so: a return while the client still looks for a release starts no second look.
 * A browser may hold a release back for up to five minutes.
 */
async function comeBackUntil(page: Page, condition: string) {
  const comeBack = () => page.evaluate(`document.dispatchEvent(new Event('visibilitychange'))`).catch(() => {})
  void comeBack()
  const again = setInterval(comeBack, 5000)
  await page.waitForFunction(condition, null, { polling: 200, timeout: 400_000 }).finally(() => clearInterval(again))
}
const installing = `navigator.serviceWorker.getRegistration().then(kept => !!kept.installing)`
/** Comes back to the app, and waits until the release that this fetches has taken over. */
async function fetchRelease(page: Page) {
  await page.evaluate(`void (window.before = navigator.serviceWorker.controller)`)
  await comeBackUntil(page, `navigator.serviceWorker.controller !== before`)
}
/** Long enough for a restart to have begun, if there were one. */
const staysAsItIs = async (page: Page) => {
  await page.waitForTimeout(2000)
  expect(await page.title()).toBe('输电运维')
}

test('a new release cuts into no form, leaves open pages their files, and is then used', async () => {
  const { first: page, served, demo } = await setUp()
  const second = await page.context().newPage()
  await second.goto(demo.url)
  await second.locator('[data-screen=index]').waitFor()
  await openState(page, 'modify')
  const field = page.locator('[data-screen=modify] input').first()
  await field.fill('half typed')
  release(served, 'r2')
  await fetchRelease(page)
  await staysAsItIs(page)
  expect(await field.inputValue()).toBe('half typed')

  await openState(page, 'index')
  await atRest(page)
  // it stands for less than a second, then the page is loaded anew
  const told = page.waitForEvent('console', message => message.text() === 'announced')
  await page.evaluate(() => {
    const look = () => document.body.innerText.includes('更新完成,重启中...') && console.warn('announced')
    new MutationObserver(look).observe(document.body, { childList: true, subtree: true })
  })
  await comeBackUntil(page, `document.title === 'r2'`)
  await told
  await page.locator('[data-screen=index]').waitFor()
  await atRest(page)

  // a screen of the old release that the other page has not loaded yet, and that the server no longer has
  await openState(second, 'about')
  await expect.poll(() => title(second)).toContain('关于')
  await second.close()
  await page.reload()
  const oldScripts = async () => (await keptFiles(page)).filter(file => /(?<!\.r2)\.js$/.test(file))
  await expect.poll(oldScripts).toEqual([])
  expect((await keptFiles(page)).length).toBeGreaterThan(100)
})

test('a release that is not there whole is not used', async () => {
  const { first: page, served, restart } = await setUp()
  release(served, 'r2')
  const scripts = readdirSync(join(served, 'assets')).filter(file => file.endsWith('.js'))
  rmSync(join(served, 'assets', scripts.at(-1)!))
  await comeBackUntil(page, installing)
  await expect.poll(() => page.evaluate(installing)).toBe(false)
  const again = await restart()
  await again.locator('[data-screen=index]').waitFor()
  await staysAsItIs(again)
})

test('what gets into a page as HTML runs no script', async () => {
  const page = await openPhone()
  await login(page, 'liwei')
  const title = await page.evaluate(async () => {
    document.body.insertAdjacentHTML('beforeend', `<img src="x:" onerror="document.title = 'taken over'">`)
    const picture = document.body.lastElementChild!
    await new Promise(resolve => picture.addEventListener('error', resolve))
    return document.title
  })
  expect(title).toBe('输电运维')
})
