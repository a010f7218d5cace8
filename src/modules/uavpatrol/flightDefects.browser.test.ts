import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { sentFlights } from '../../../demo/flights/records'
import { dangers, filesOf } from '../../../demo/risk/dangers'
import { putRows } from '../../../test/browserDownloads'
import { flightRows } from '../../../test/flightRows'
import { demoWorld, fromMenu, login, openPhone, tap } from '../../../test/e2e/browser'

const top = (page: Page) => page.locator('[data-screen]').last()
async function home(page: Page) {
  while (!(await page.getByText('菜单', { exact: true }).isVisible())) await top(page).getByLabel('返回').click()
}
async function flyFirstTower(page: Page, entry: string, start: string, mishap?: string) {
  await fromMenu(page, entry)
  await top(page).getByText('220kV泉东线001号杆塔').click()
  await top(page).locator('.screen-foot').getByRole('button', { name: start }).click()
  if (mishap) await page.getByRole('switch', { name: mishap }).click()
  await tap(page, '结束飞行')
  await expect.poll(() => page.evaluate('uavdb.count("SELECT count(1) FROM olvu_flight_op")')).toBe(1)
  await home(page)
}
async function enterDefect(page: Page, text: string) {
  await top(page).getByText('220kV泉东线001号杆塔').click()
  await top(page).getByAltText('照片').nth(1).waitFor()
  for (const at of [0, 1]) await top(page).getByRole('checkbox').nth(at).click()
  await tap(page, '录入缺陷(2)')
  for (const label of ['部件', '部位', '部位种类', '详细分类']) {
    await top(page)
      .locator('.van-field__label', { hasText: new RegExp(`^${label}$`) })
      .click()
    await page.locator('.sheet-buttons button').first().click()
  }
  await tap(page, '严重')
  await page.getByPlaceholder('请输入风险描述').fill(text)
  await tap(page, '保存')
  await page.getByRole('button', { name: '录入缺陷', exact: true }).waitFor()
  await top(page).getByLabel('返回').click()
  await top(page)
    .getByRole('button', { name: /缺陷\s*1/ })
    .waitFor()
}
async function upload(page: Page, text: string) {
  await top(page).locator('.with-tick').getByRole('checkbox').click()
  await tap(page, '数据上传')
  await tap(page, '确定')
  await tap(page, '是')
  await top(page).getByText('暂无记录').waitFor()
  const defect = dangers(demoWorld()).find(one => one.recordRemarks === text)!
  const pictures = filesOf(demoWorld(), defect.id, 'fxsb').map(file => demoWorld().uploads.get(file.filepath)!.content)
  // real pictures: they begin as every JPEG does
  expect(pictures.map(content => content[0])).toEqual([0xff, 0xff])
  expect(sentFlights(demoWorld())[0].photos).toHaveLength(3)
}

test('a flight by hand: its photos are fetched from the drone, and go up with a defect', async () => {
  const page = await openPhone()
  await login(page, 'chenfei')
  await flyFirstTower(page, '专业机巡', '开始巡视', '照片留在无人机上')
  await fromMenu(page, '机巡记录')
  await page.getByRole('tab', { name: '异常' }).click()
  await top(page).locator('.with-tick').getByRole('checkbox').click()
  await tap(page, '继续下载')
  await tap(page, '确定')
  await tap(page, '完成')
  await top(page).getByText('暂无记录').waitFor()
  await page.getByRole('tab', { name: '可上传' }).click()
  await enterDefect(page, '绝缘子自爆')
  await upload(page, '绝缘子自爆')
})

test('a flight on a route goes up with a defect', async () => {
  const page = await openPhone()
  await login(page, 'chenfei')
  await flyFirstTower(page, '定点飞行', '自主飞行')
  await fromMenu(page, '自主飞行记录')
  await enterDefect(page, '销钉缺失')
  await upload(page, '销钉缺失')
  expect(sentFlights(demoWorld())[0].flightType).toBe('2')
})

test('of 500 photos only those in sight are read, and one of them leads to the report', async () => {
  const page = await openPhone()
  await login(page, 'chenfei')
  const { olvu_flight_op, olvu_flight_opfile } = flightRows({ id: 'long', parts: ['1'] })
  await putRows(page, { olvu_flight_op })
  await page.evaluate(`uavdb.insertRows(
    'INSERT INTO olvu_flight_opfile (ID, OPID, PARTCODE, PARTNAME, FILEPATH, SMALLFILE) VALUES (?, ?, 1, ?, ?, ?)',
    Array.from({ length: 500 }, (_, at) => ['p' + at, 'long', '塔全貌', ...Array(2).fill(${JSON.stringify(olvu_flight_opfile[0].smallfile)})]))`)
  await fromMenu(page, '计划飞行记录')
  await top(page).getByText('照片500张').click()
  await top(page).getByAltText('照片').first().waitFor()
  expect(await top(page).getByAltText('照片').count()).toBeLessThan(30)
  await tap(page, '500. 塔全貌')
  await top(page).getByLabel('查看照片500').getByAltText('照片').waitFor()
  await tap(page, '上报')
  await tap(page, '缺陷')
  await page.locator('[data-screen=defectReport]').getByAltText('照片').waitFor()
})
