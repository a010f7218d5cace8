import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { Browser, BrowserContextOptions, Locator, Page } from 'playwright-core'
import { toBuffer } from 'qrcode'
import { type TestContext, expect } from 'vitest'
import { rules } from '../../demo/patrol/patrol'
import { serve } from '../../demo/server'
import { filesKept, launch, login, newPhone, site, told } from '../browserPhone'

export { filesKept, login, told }

// a visit may be as short as a test makes it
rules.seconds = 0

/** Each file of tests has a demo of its own: what its people do, nobody else's tests see. */
let demo: Awaited<ReturnType<typeof serve>>
/** The files that a worker runs share its browser, which ends with the worker. */
let browser: Promise<Browser> | undefined
export async function openDemo() {
  if (!existsSync(join(site, 'index.html'))) throw new Error('no client is built yet: npm run build')
  demo = await serve(site, 0)
}
/** The phones of the running test. They are closed after it: a page that stays open goes on drawing. */
const phones: Page[] = []
export async function closePhones({ task }: TestContext) {
  if (task.result?.state === 'fail') await photograph(task.name)
  await Promise.all(phones.splice(0).map(phone => phone.context().close()))
  expect(demo.world.unanswered.splice(0), 'requests that nobody answers').toEqual([])
}
/** What the phones of a failed test showed lies in `node_modules/.cache/failed`. */
async function photograph(name: string) {
  for (const [at, phone] of phones.entries()) {
    const path = join(import.meta.dirname, '../../node_modules/.cache/failed', `${name.slice(0, 60)} ${at + 1}.png`)
    await phone.screenshot({ path, timeout: 10_000 }).catch(() => {})
  }
}
export const closeDemo = () => demo.close()
export const demoUrl = () => demo.url
export const demoWorld = () => demo.world
/** From here on, all answers go through this. */
export const passAnswers: typeof demo.pass = through => demo.pass(through)

/** A phone of its own on the demo: its storage, camera and position are nobody else's. */
export async function openPhone(options: BrowserContextOptions = {}): Promise<Page> {
  browser ??= launch()
  const page = await newPhone(await browser, options)
  phones.push(page)
  await page.goto(demo.url)
  return page
}

/** Starts the client anew, with these settings of the installation over the demo's. */
export async function install(page: Page, settings: object) {
  await page.route('**/installation.json', async route =>
    route.fulfill({ json: { ...(await (await route.fetch()).json()), ...settings } }),
  )
  await page.reload()
}
/** Answers those addresses with a picture, as a server of map tiles would. */
export async function servePictures(page: Page, addresses: string | RegExp) {
  const body = await page.screenshot({ type: 'jpeg', clip: { x: 0, y: 0, width: 256, height: 256 } })
  await page.route(addresses, route => route.fulfill({ body, contentType: 'image/jpeg' }))
}

/** Opens an entry of the whole menu, from the home. */
export async function fromMenu(page: Page, entry: string | RegExp) {
  await page.getByText('菜单', { exact: true }).click()
  await page.locator('[data-screen=indexForMore]').getByRole('button', { name: entry }).last().click()
}

/** The phone of a person who has opened that entry of his menu. */
export async function phoneOf(who: string, entry: string | RegExp) {
  const page = await openPhone()
  await login(page, who)
  await fromMenu(page, entry)
  return page
}

// ---- what a test looks for on a page, and taps ----

export const screenOf = (page: Page, state: string) => page.locator(`[data-screen=${state}]`)
export const field = (within: Locator, label: string) => within.locator('.van-field', { hasText: label }).first()
export const rowWith = (list: Locator, text: string) => list.locator('.row', { hasText: text }).first()
function buttons(within: Page | Locator, text: string | RegExp) {
  const plain = String(text).replace(/[.*+?^${}()|[\]\\]/g, '\\$&')
  const name = typeof text === 'string' ? new RegExp(`^[^\\p{L}\\p{N}]*${plain}$`, 'u') : text
  return within.getByRole('button', { name })
}
/** Taps the button of that name, with or without an icon before it: the uppermost where several screens have one. */
export const tap = (within: Page | Locator, text: string | RegExp) => buttons(within, text).last().click()
/** Fills a field that is chosen: its answers stand beside it, or in the sheets that a tap on it opens. */
export async function choose(within: Page | Locator, label: string, ...answers: (string | RegExp)[]) {
  const field = within.getByLabel(label).last()
  if ((await field.getAttribute('role')) === 'group') return tap(field, answers[0])
  await field.click()
  const page = 'page' in within ? within.page() : within
  // until the sheet has its rows, a field below it may be the only one with that text: another tower "002"
  const inSheet = page.locator(':not(.van-field, [inert] *)')
  for (const answer of answers) await buttons(page, answer).and(inSheet).last().click()
}
/** Says yes to the question with that text. */
export const agree = (page: Page, text: string) => tap(page.getByRole('alertdialog').filter({ hasText: text }), '确定')

// ---- a visit of a tower, whose phone has to stand there ----

export const shutter = (page: Page) => page.locator('.camera-shutter')
/** Opens a tower from the daily patrol list and checks in with a photo; answers its row in the list. */
export async function checkIn(page: Page, name: string) {
  await page.evaluate(() => (window as any).goto('riChangXunShi', { item: 'zhouqi' }))
  const row = screenOf(page, 'riChangXunShi').locator('.row', { hasText: name })
  await row.getByRole('button', { name: '巡视' }).click()
  await page.getByText('已进入签到范围，可以签到').waitFor()
  await page.getByRole('button', { name: '拍照签到' }).click()
  await shutter(page).click()
  await page.getByText('已签到，巡视中').waitFor()
  return row
}
/** Photographs the first two parts of the tower in one go. */
export async function photographUnits(page: Page) {
  await page.getByRole('button', { name: '巡视拍照' }).click()
  await shutter(page).click()
  await shutter(page).click()
  await page.getByRole('button', { name: '完成' }).click()
}
/** Checks out together with a colleague. */
export async function checkOut(page: Page, companion: string) {
  await page.getByRole('button', { name: '签退' }).click()
  await page.getByRole('button', { name: companion }).click()
  await page.getByRole('button', { name: `${companion}陪同，签退` }).click()
  await told(page, '签退成功！')
}

/** Waits until a map has moved to its place: two looks at it are the same. */
export async function standsStill(map: Locator) {
  let last: Buffer = Buffer.alloc(0)
  async function moves() {
    const before = last
    last = await map.screenshot()
    return !last.equals(before)
  }
  await expect.poll(moves, { interval: 250 }).toBe(false)
}

/** While the scanner is open, shows it a real picture of a code with that text. */
export async function showCode(page: Page, text: string) {
  const choosing = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: '选择二维码图片' }).click()
  await (await choosing).setFiles({ name: 'code.png', mimeType: 'image/png', buffer: await toBuffer(text) })
  await page.getByText('扫一扫', { exact: true }).waitFor({ state: 'detached' })
}

/** Holds the button that records, two seconds from when the microphone is there. */
export async function speak(page: Page) {
  await page.evaluate(() => {
    const { start } = MediaRecorder.prototype
    MediaRecorder.prototype.start = function (slice) {
      start.call(this, slice)
      Object.assign(window, { recording: true })
    }
  })
  await page.getByRole('button', { name: '按住录音' }).hover()
  await page.mouse.down()
  await page.waitForFunction('window.recording')
  await page.waitForTimeout(2000)
  await page.mouse.up()
  await page.locator('.voices .voice-bar').waitFor()
}

/** Draws on the pad of the signature screen that opens, and confirms it. */
export async function signOnPad(page: Page, confirm = '确定') {
  const pad = page.getByLabel('签名区域').filter({ visible: true })
  await pad.waitFor()
  // for another than the user the pad asks as it opens
  const himself = page.getByRole('button', { name: '是本人' })
  if (await himself.isVisible()) await himself.click()
  await pad.hover({ position: { x: 60, y: 60 } })
  await page.mouse.down()
  await pad.hover({ position: { x: 200, y: 120 } })
  await page.mouse.up()
  await page.getByRole('button', { name: confirm, exact: true }).last().click()
  await pad.waitFor({ state: 'detached' })
}
