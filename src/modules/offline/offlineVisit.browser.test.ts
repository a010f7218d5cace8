/*
 * Walks the offline patrol through a real browser, from the download of the work to the check-out
 * at a tower. `inTheHills` brings the data in first and then cuts off the server, and the tests
 * reload the page between the steps. What a test finds after a reload has therefore come from the
 * phone's own storage. The end of each test compares the screens with the rows of the local
 * database.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { downloadAll, loginDataCame } from '../../../test/browserDownloads'
import { openState } from '../../../test/browserPhone'
import { checkOut, login, openPhone, photographUnits, shutter } from '../../../test/e2e/browser'

/**
 * Leaves out screens that are inert, so a button of the same name on one of them can't be matched.
 */
const shown = (page: Page) => page.locator('[data-screen]:not([inert])')
const tap = (page: Page, name: string | RegExp) => shown(page).getByRole('button', { name, exact: true }).click()
const towerRow = (page: Page) => shown(page).locator('.row', { hasText: '泉东线001号杆塔' })
/**
 * `naturalWidth` is 0 for an image that has not loaded or is broken, so only pictures that really
 * display are counted.
 */
const pictures = (page: Page, selector: string) =>
  page.locator(selector).evaluateAll(all => all.filter(one => (one as HTMLImageElement).naturalWidth).length)
/**
 * The query goes over as text, because `qavdb` is a name in the page and not in this test.
 */
const stored = (page: Page) =>
  page.evaluate(
    `qavdb.all('SELECT fileremarkname AS kind FROM olvu_job_opfile').then(rows => rows.map(row => row.kind).join())`,
  )

/** The lineman has downloaded his work, and stands at the first tower, where no server answers. */
async function inTheHills() {
  const page = await openPhone()
  await login(page, 'liwei')
  await loginDataCame(page)
  await downloadAll(page)
  // Comes after the download, which needs the server. The route belongs to the context, so it
  // still holds after a reload.
  await page.context().route(/\/qav\//, route => route.abort('internetdisconnected'))
  return page
}
async function restartAt(page: Page, entry: string) {
  await page.reload()
  await page.locator('[data-screen]').first().waitFor()
  await openState(page, 'offlineIndex')
  await tap(page, new RegExp(entry))
}
async function checkIn(page: Page) {
  await page.getByText('已进入签到范围，可以签到').waitFor()
  await tap(page, '拍照签到')
  await shutter(page).click()
  await page.getByText('已签到，巡视中').waitFor()
}
/**
 * Meant for a unit without pictures: with one there already, the last wait would not prove that
 * the new one has arrived.
 */
async function photograph(page: Page, label: string) {
  const unit = page.locator('.unit', { hasText: label })
  await unit.getByRole('button', { name: '拍照' }).click()
  await shutter(page).click()
  await unit.locator('img').waitFor()
}

test('a tower nearby is visited without signal, with a restart between the steps', async () => {
  const page = await inTheHills()
  await restartAt(page, '周期巡视')
  await towerRow(page).getByRole('button', { name: '巡视' }).click()
  await photograph(page, '通道')

  await restartAt(page, '周期巡视')
  await towerRow(page).getByRole('button', { name: '巡视' }).click()
  await page.getByText('签到后上传').waitFor()
  await checkIn(page)
  await photographUnits(page)
  // One picture of 通道 from before the check-in and two from `photographUnits` make three.
  await expect.poll(() => pictures(page, '.unit-photos img')).toBe(3)

  await restartAt(page, '周期巡视')
  await towerRow(page).getByRole('button', { name: '继续巡视' }).click()
  await expect.poll(() => pictures(page, '.unit-photos img')).toBe(3)
  await photograph(page, '绝缘子串')
  await checkOut(page, '王芳')
  await towerRow(page).getByText('已完成').waitFor()
  expect(await stored(page)).toBe('签到,Tamsel,Tamsel,Tamsel,Tamsel')
})

test('a tower of a day plan is visited in the same way, and counts for its plan', async () => {
  const page = await inTheHills()
  const plan = /001-004号正常巡视/
  await restartAt(page, '人工巡视')
  await tap(page, plan)
  await towerRow(page).getByRole('button', { name: '巡视' }).click()
  await checkIn(page)
  await photographUnits(page)
  await expect.poll(() => pictures(page, '.unit-photos img')).toBe(2)

  await restartAt(page, '人工巡视')
  await tap(page, plan)
  await towerRow(page).getByRole('button', { name: '继续巡视' }).click()
  await tap(page, '签退')
  await page.getByText('您还有部件未进行拍照！').waitFor()
  // The visit is still open after this answer, so the unit that lacks a picture can be
  // photographed.
  await page.getByRole('button', { name: '确定' }).click()
  await photograph(page, '绝缘子串')
  await checkOut(page, '王芳')
  await towerRow(page).getByText('已完成').waitFor()
  await tap(page, '返回')
  await page.getByText('已巡1/4基').waitFor()
  await page.getByRole('button', { name: '巡视记录(1条待上传)' }).waitFor()
  expect(await stored(page)).toBe('签到,Tamsel,Tamsel,Tamsel')
})
