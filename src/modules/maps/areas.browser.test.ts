import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { areaRecords } from '../../../demo/maps/areas'
import {
  choose,
  demoUrl,
  demoWorld,
  fromMenu,
  install,
  login,
  openPhone,
  servePictures,
  shutter,
} from '../../../test/e2e/browser'

const screenOf = (page: Page, name: string) => page.locator(`[data-screen=${name}]`).last()

test('a lineman makes an area and reports on it', async () => {
  const page = await openPhone()
  await login(page, 'liwei')
  await fromMenu(page, '特殊区域管控')
  await page.getByText('树竹区').click()
  await page.getByRole('button', { name: '添加' }).click()
  await choose(page, '特殊区域', '树竹区')
  await choose(page, '所属线路', '110kV东山线')
  await choose(page, '起始杆塔', /002/)
  await choose(page, '结束杆塔', /002/)
  await choose(page, '管控状态', '管控中')
  await page.getByRole('button', { name: '提交' }).click()
  await screenOf(page, 'basCTowerAreaForm2').waitFor({ state: 'detached' })

  await fromMenu(page, '特殊区域管控')
  await screenOf(page, 'bascTowerAreaConfigList').getByText('树竹区').click()
  await page.locator('.row', { hasText: '东山线' }).getByRole('button', { name: '新增记录' }).click()
  await page.getByPlaceholder('请输入最高树高').fill('11.5')
  await choose(page, '生长速度', '一般')
  await page.getByRole('button', { name: '现场照片' }).click()
  await page.getByText('相机', { exact: true }).click()
  await shutter(page).click()
  await page.getByAltText('照片').waitFor()
  await choose(page, '是否告警', /^是$/)
  await page.getByRole('button', { name: '提交' }).click()

  await screenOf(page, 'bascTowerAreaRecordList').getByText('李伟').click()
  const detail = screenOf(page, 'basCTowerAreaRecordDerails')
  await detail.getByText('一般').waitFor()
  await detail.getByText('11.5').waitFor()
  const picture = detail.getByAltText('现场照片')
  await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(0)
  expect(areaRecords(demoWorld())[0]).toMatchObject({ userId: 'u-liwei', alarm: '1' })
})

test('the globe loads with its page, asks no foreign host, and says what it lacks', async () => {
  const page = await openPhone()
  const asked: string[] = []
  page.on('request', request => asked.push(request.url()))
  await login(page, 'liwei')
  expect(asked.filter(url => url.includes('/globe/'))).toEqual([])
  await fromMenu(page, '三维地图')
  await page.getByText('没有地形、影像、点云数据').waitFor()
  await page.locator('.globe canvas').waitFor()
  // the pictures of the sky are the last thing that the library fetches by itself
  await expect.poll(() => asked.some(url => url.includes('/SkyBox/'))).toBe(true)
  expect(asked.filter(url => url.startsWith('http') && !url.startsWith(demoUrl()))).toEqual([])
})

test('of a data server that has only imagery from level 3 on, the imagery is drawn and the rest is said to be missing', async () => {
  const page = await openPhone()
  const data = 'http://data.example'
  await page.route(`${data}/**`, route => route.fulfill({ status: 404 }))
  await servePictures(page, /\/img\/([3-9]|\d\d)\//)
  await install(page, { globe: { dataUrl: data, pointCloudUrl: data, tower: [117.05, 36.66] } })
  await login(page, 'liwei')
  const drawn = page.waitForResponse(/\/img\/5\/\d+\/\d+\.jpg/)
  await fromMenu(page, '三维地图')
  await drawn
  await page.getByText('没有地形、点云数据').waitFor()
  await page.close()
})

test('without WebGL the globe says so', async () => {
  const page = await openPhone()
  await login(page, 'liwei')
  await page.evaluate('HTMLCanvasElement.prototype.getContext = () => null')
  await fromMenu(page, '三维地图')
  await page.getByText('本机不支持 WebGL').waitFor()
})
