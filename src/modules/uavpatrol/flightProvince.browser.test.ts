/*
 * Plays two provincial patrols in a browser: a plan confirmed, flown by hand and uploaded, and a
 * fixed-wing plan whose route is exported and whose flight is written down. `fromMenu` logs in and
 * opens a menu entry, `describeSite` fills in the confirmation form, and each test goes on from
 * there. The steps build on one another, so a step that fails stops those after it. Results are
 * read from the screens and, in the first test, also from the demo world's records.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { confirmations } from '../../../demo/flights/plans'
import { sentFlights, terminatedPlans, towerChecks } from '../../../demo/flights/records'
import { openState } from '../../../test/browserPhone'
import { demoWorld, login, openPhone, shutter, tap, told } from '../../../test/e2e/browser'

const field = (page: Page, label: string) => page.locator('.van-field:visible', { hasText: label })
/**
 * Opens the field's picker, then taps the given names in order, such as an option and then "确定".
 */
async function choose(page: Page, label: string, ...taps: (string | RegExp)[]) {
  await field(page, label).click()
  for (const name of taps) await tap(page, name)
}
const rows = (page: Page, state: string) => page.locator(`[data-screen=${state}] .row`)

async function fromMenu(entry: string) {
  const page = await openPhone()
  await login(page, 'gaolin')
  await openState(page, 'indexForMore')
  await page.locator('[data-screen=indexForMore]').getByRole('button', { name: entry }).last().click()
  return page
}
/**
 * Leaves the form filled in but not saved: the caller taps "保存", so it can first listen for the
 * request.
 */
async function describeSite(page: Page) {
  await choose(page, '现场天气', '多云')
  await choose(page, '现场风力', '3级')
  await tap(page, '否')
  await choose(page, '是否申请空域', '空域申请', '确定')
  await field(page, '其他问题').locator('textarea').fill('无')
  // The index equals the number of photos taken before, so `nth(before)` is the new one: for the
  // third slot it waits for `nth(2)`.
  for (const [before, slot] of ['起降场地', '周边环境', '飞行设备'].entries()) {
    await tap(page, new RegExp(slot))
    await shutter(page).click()
    await page.locator('.photos figure').nth(before).waitFor()
  }
}

test('a provincial plan is confirmed on site, checked, flown and terminated; its records go up to the cloud', async () => {
  const page = await fromMenu('省级机巡计划')
  const plan = rows(page, 'provinceFlightPlan')
  await tap(page, '环境确认')
  await describeSite(page)
  // Listening starts before the tap, as a request sent earlier than the wait would be missed.
  const posted = page.waitForRequest(/uploadTaskDayConfirm/)
  await tap(page, '保存')
  const { fileBase64 } = (await posted).postDataJSON().confirmFiles[0]
  // The picture is decoded in the page, because Node has no `Image`; its height is known only
  // after `decode`.
  const height = await page.evaluate(async src => {
    const picture = Object.assign(new Image(), { src })
    return picture.decode().then(() => picture.height)
  }, fileBase64)
  expect(height).toBeLessThanOrEqual(900)
  await plan.getByText('已确认').click()
  expect(confirmations(demoWorld()).get('dp-10')).toMatchObject({
    said: { weather: '多云', windScale: '3级', isApplyAirspace: '空域申请' },
    photos: ['起降场地', '周边环境', '飞行设备'],
  })

  await rows(page, 'provinceFlightTour').nth(3).waitFor()
  await tap(page, '杆塔校验')
  await tap(page, '是')
  await tap(page, '获取位置')
  // `first()` is looked up again on each try, so this ends only when no "未获取" is left.
  await page.getByText('未获取').first().waitFor({ state: 'detached' })
  await tap(page, '提交')
  await told(page, '杆塔校验成功')
  expect(towerChecks(demoWorld())).toHaveLength(1)
  await page.getByText('全选').click()
  await tap(page, '手动飞行')
  await tap(page, '结束飞行')
  await page.getByText('是否自动终结？').waitFor()
  await tap(page, '是')
  await page.getByText('暂无计划').waitFor()
  await page.getByRole('tab', { name: '已巡视' }).click()
  await plan.getByText('已巡 4/4 基').waitFor()
  expect(terminatedPlans(demoWorld()).has('dp-10')).toBe(true)

  await page.getByLabel('返回').last().click()
  await tap(page, /省级飞行记录/)
  await rows(page, 'provincePatrolRecordList').nth(3).waitFor()
  await page.getByText('全选').click()
  for (const name of ['数据上传', '确定', '是']) await tap(page, name)
  await page.getByText('暂无记录').waitFor()
  // Four records for the four towers ticked by "全选"; the filter leaves out flights of other plans.
  expect(sentFlights(demoWorld()).filter(record => record.dayTaskId === 'dp-10')).toHaveLength(4)
})

test("a fixed wing's plan is confirmed, its route exported, and a flight written down and read", async () => {
  const page = await fromMenu('省级固定翼')
  const plan = rows(page, 'provinceFixFlightPlan').filter({ hasText: '001-008' })
  await plan.getByText('待确认').click()
  await describeSite(page)
  await tap(page, '保存')
  await plan.getByText('已确认').waitFor()

  await plan.getByRole('button', { name: '导出航线' }).click()
  await tap(page, '001-008通道航线(翔鹰V20)')
  const download = page.waitForEvent('download')
  await tap(page, '是')
  expect((await download).suggestedFilename()).toBe('l-qd-001-008.kml')

  await plan.getByText('已确认').click()
  await tap(page, '新增记录')
  // The `$` ties the match to the end of the label, so longer labels that merely contain the
  // tower's name do not count.
  await choose(page, '起始杆塔', /002号杆塔$/)
  await choose(page, '结束杆塔', /005号杆塔$/)
  for (const time of ['起飞时间', '降落时间']) await choose(page, time, '确定')
  await page.getByPlaceholder('请输入飞行里程').fill('3.5公里')
  await page.getByPlaceholder('请输入起降地点').fill('村口')
  await choose(page, '作业人员', '陈飞', /^确定/)
  await choose(page, '无人机型号', '翔鹰V35', /^确定/)
  await tap(page, '提交')
  await tap(page, '确定')
  await page.getByText('保存成功', { exact: true }).waitFor()
  await tap(page, '确定')
  await rows(page, 'provinceFixPlanDayRecord').getByText('002-005').click()
  const facts = page.locator('[data-screen=provinceFixPlanDayRecordDetail] .facts')
  // The `s` flag lets `.` cross the line breaks of `innerText`. The order of the facts matters to
  // the match.
  expect(await facts.innerText()).toMatch(/3\.5公里.*村口.*高琳,陈飞.*翔鹰V35/s)
})
