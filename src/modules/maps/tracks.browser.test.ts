import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { demoUrl, fromMenu, install, login, openPhone, servePictures, shutter, told } from '../../../test/e2e/browser'

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const points = (page: Page) => page.evaluate<number>(`qavdb.count('SELECT count(1) FROM BAS_C_MAP_COORDINATES')`)
/** Lets the demo's phone walk until the track has three more points. */
async function walk(page: Page) {
  const before = await points(page)
  await page.evaluate('demoPhone.walk()')
  await expect.poll(() => points(page)).toBeGreaterThan(before + 2)
  await page.evaluate('demoPhone.stop()')
}

test('a track with two marks is recorded across a reload, uploaded, and followed by a colleague', async () => {
  const page = await openPhone()
  await page.goto(`${demoUrl()}/?phone`)
  await login(page, 'liwei')
  await fromMenu(page, '轨迹采集')
  await page.getByPlaceholder('或输入线路名').fill('泉东线 002')
  await button(page, '查找').click()
  await button(page, '220kV泉东线002号杆塔').click()
  await button(page, '徒步').click()
  await page.getByText('是否添加起点照片？').waitFor()
  await button(page, '确认').click()
  await page.getByRole('button', { name: '＋ 拍照' }).click()
  await shutter(page).click()
  await page.getByAltText('照片').waitFor()
  await page.getByPlaceholder('备注').fill('从村口出发')
  await button(page, '提交').click()
  await told(page, '保存成功')
  await walk(page)

  // it goes on at the home, with the recorder not opened again
  await page.reload()
  await page.locator('[data-screen=index]').waitFor()
  await page.waitForFunction('window.qavdb')
  await walk(page)

  await fromMenu(page, '轨迹采集')
  await page.getByRole('button', { name: '文字标记' }).click()
  await page.getByPlaceholder('请输入文字').fill('过桥后左转')
  // a tap beside the form only puts the keyboard away
  await page.mouse.click(200, 100)
  await button(page, '提交').click()
  await told(page, '保存成功')
  await page.getByRole('button', { name: '结束' }).click()
  await page.getByLabel('轨迹名称').fill('北坡小路')
  await button(page, '确定').click()
  await button(page, '上传').click()
  await page.getByText('数据上传成功！').waitFor()
  await button(page, '确定').click()
  await page.getByText('暂无记录').waitFor()

  const other = await openPhone()
  await login(other, 'wangfang')
  await fromMenu(other, '轨迹记录')
  await other.getByRole('tab', { name: '云端轨迹' }).click()
  const answered = other.waitForResponse(/getGuijiPointByGuijiId/)
  await other.getByText('北坡小路').click()
  const { pointList, markList } = await (await answered).json()
  // the phone keeps the points of an uploaded track
  expect(pointList).toHaveLength(await points(page))
  expect(markList).toMatchObject([{ remarks: '从村口出发' }, { remarks: '过桥后左转' }])

  // the photo's mark lies in the middle of the map, with others on the same spot: tap there, and choose the mark if
  // asked, until the photo has loaded
  const viewer = other.locator('[data-screen=guijishow]')
  const photo = viewer.getByAltText('照片')
  await expect
    .poll(
      async () => {
        const choice = other.getByRole('button', { name: /轨迹标记1/ })
        if (await choice.count()) await choice.click()
        else if (!(await photo.count())) await viewer.locator('.map-ground').click({ force: true })
        return photo.evaluateAll(all => all.some(one => (one as HTMLImageElement).naturalWidth > 0))
      },
      { interval: 600 },
    )
    .toBe(true)
})

test('the map of a track switches to the satellite pictures of the installation, and shows an overview', async () => {
  const page = await openPhone()
  await servePictures(page, '**/satellite/**')
  await page.route('**/satellite/MapServer?f=json', route => route.fulfill({ json: {} }))
  await install(page, { satelliteMapUrl: `${demoUrl()}/satellite/MapServer` })
  await login(page, 'liwei')
  await fromMenu(page, '轨迹采集')
  await Promise.all([page.waitForResponse(/satellite\/MapServer\/export/), button(page, '卫星').click()])
  await button(page, '鹰眼').click()
  await page.getByRole('img', { name: '鹰眼图' }).locator('canvas').waitFor()

  const drawn = page.locator('.map-ground canvas').first()
  /** Whether every pixel in the corner is painted: satellite pictures fill it, the plain grid leaves gaps. */
  const isOpaque = () =>
    drawn.evaluate((canvas: HTMLCanvasElement) =>
      canvas
        .getContext('2d')!
        .getImageData(0, 0, 50, 50)
        .data.every((value, at) => at % 4 < 3 || value > 0),
    )
  await expect.poll(isOpaque).toBe(true)
  // the demo has no map service of its own: without the satellite pictures only the grid is left
  await button(page, '卫星').click()
  await expect.poll(isOpaque).toBe(false)
})

test('on a screen with three pixels to a point, the start pin of a track has its right size', async () => {
  const page = await openPhone({ deviceScaleFactor: 3 })
  await login(page, 'liwei')
  await page.evaluate(`goto('guijishow', { root_guijiTower: { id: 'l-qd-003' } })`)
  /** Pixels of the phone that are as green as the pin at the start. */
  const green = () =>
    page
      .locator('[data-screen=guijishow] .map-ground canvas')
      .first()
      .evaluate((canvas: HTMLCanvasElement) => {
        const { data } = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height)
        return data.filter((red, at) => at % 4 === 0 && red === 0x12 && data[at + 1] === 0x71).length
      })
  // the pin has about 3000; drawn three times too large, it would have nine times as many
  await expect.poll(green).toBeGreaterThan(2000)
  expect(await green()).toBeLessThan(4000)
})
