import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { checkIn, demoUrl, demoWorld, login, openPhone, shutter } from '../../test/e2e/browser'

const said = (page: Page, text: string | RegExp) => page.getByRole('status').getByText(text).waitFor()
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
async function openCapture(page: Page) {
  await page.evaluate(() => (window as any).goto('suiShouPaiForUploadPic'))
  await expect.poll(() => page.getByLabel('地点').inputValue()).toContain('220kV泉东线001号塔附近')
}
/** Files a spot photo record whose two photos do not get through. */
async function leaveTwoPhotos(page: Page) {
  await openCapture(page)
  for (const index of [0, 1]) {
    await button(page, '＋ 拍照').click()
    await shutter(page).click()
    await page.getByRole('img', { name: '照片' }).nth(index).waitFor()
  }
  await button(page, '上传').click()
  await page.getByText('还有2个文件未上传').waitFor()
}

test('two pages keep the files of both, and each file goes up once', async () => {
  const first = await openPhone()
  const phone = first.context()
  await login(first, 'liwei')
  const second = await phone.newPage()
  await second.goto(demoUrl())
  await second.locator('[data-screen=index]').waitFor()

  await phone.route('**/image/upload', route => route.abort())
  await leaveTwoPhotos(first)
  // the other page shows them without being asked
  await second.getByText('2个文件还在手机上').waitFor()
  await leaveTwoPhotos(second)

  await phone.unroute('**/image/upload')
  let [underway, most] = [0, 0]
  await phone.route('**/image/upload', async route => {
    most = Math.max(most, ++underway)
    await new Promise(resolve => setTimeout(resolve, 400))
    underway--
    await route.continue()
  })
  const before = demoWorld().uploads.size
  // both start anew, and both set out to send what waits
  await Promise.all([first.reload(), second.reload()])
  await expect.poll(() => demoWorld().uploads.size - before).toBeGreaterThanOrEqual(4)
  for (const page of [first, second]) await page.locator('.waiting-files').waitFor({ state: 'detached' })
  expect({ uploaded: demoWorld().uploads.size - before, most }).toEqual({ uploaded: 4, most: 1 })
})

test('the checklist camera has its shots again after a reload, and a full phone costs only the one it cannot hold', async () => {
  const page = await openPhone()
  await login(page, 'liwei')
  const row = await checkIn(page, '220kV泉东线001号')
  await button(page, '巡视拍照').click()
  const shots = page.locator('.camera-units img')
  await shutter(page).click()
  await shots.first().waitFor()

  await page.reload()
  await page.locator('[data-screen=index]').waitFor()
  await page.evaluate(() => (window as any).goto('riChangXunShi', { item: 'zhouqi' }))
  // on a weak signal the camera is asked for before the visit has its units
  await page.route(/\/(xunshi|bas)\//, async route => {
    await new Promise(resolve => setTimeout(resolve, 2000))
    await route.continue()
  })
  await row.getByRole('button', { name: /巡视/ }).click()
  await page.getByText('已签到，巡视中').waitFor()
  // while the camera starts, a busy machine can miss a toast from outside: the page itself watches for it
  await page.evaluate(`new MutationObserver(() => {
    window.restored ||= document.body.textContent.includes('已恢复上次拍摄的1张照片')
  }).observe(document.body, { childList: true, subtree: true })`)
  await button(page, '巡视拍照').click()
  await shots.first().waitFor()
  expect(await page.evaluate('window.restored')).toBe(true)

  // as a full browser does: the write succeeds, and its transaction is then undone
  await page.evaluate(() => {
    const { put } = IDBObjectStore.prototype
    IDBObjectStore.prototype.put = function (...entry) {
      IDBObjectStore.prototype.put = put
      const request = put.apply(this, entry)
      request.addEventListener('success', () => this.transaction.abort())
      return request
    }
  })
  await shutter(page).click()
  await said(page, /手机存储空间不足，文件未保存/)
  expect(await shots.count()).toBe(1)
  await shutter(page).click()
  await shots.nth(1).waitFor()

  const before = demoWorld().uploads.size
  await button(page, '完成').click()
  await said(page, '巡视图片上传成功')
  expect(demoWorld().uploads.size - before).toBe(2)
})

test('a camera that cannot be loaded says so', async () => {
  const page = await openPhone()
  await login(page, 'liwei')
  await openCapture(page)
  await page.route('**/assets/*.js', route => route.abort())
  await button(page, '＋ 拍照').click()
  await said(page, /此功能加载失败/)
})
