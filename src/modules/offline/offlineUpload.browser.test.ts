import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { Reply } from '../../../demo/answers'
import { dayPlan } from '../../../demo/dayplanpatrol/plans'
import { visits } from '../../../demo/patrol/patrol'
import { dangers, filesOf } from '../../../demo/risk/dangers'
import { downloadAll, loginDataCame } from '../../../test/browserDownloads'
import { openState } from '../../../test/browserPhone'
import {
  checkOut,
  demoWorld,
  filesKept,
  login,
  openPhone,
  passAnswers,
  photographUnits,
  shutter,
  told,
} from '../../../test/e2e/browser'

const shown = (page: Page) => page.locator('[data-screen]:visible')
const tap = (page: Page, name: string | RegExp) => shown(page).getByRole('button', { name, exact: true }).click()
const reply = (page: Page, name: string) => page.getByRole('alertdialog').getByRole('button', { name }).click()
const towerRow = (page: Page) => shown(page).locator('.row', { hasText: '泉东线001号杆塔' })

/** The lineman has downloaded his work and gone into offline mode; then the network is gone altogether. */
async function inTheHills() {
  const page = await openPhone({ serviceWorkers: 'allow' })
  await login(page, 'liwei')
  await loginDataCame(page)
  await downloadAll(page)
  await filesKept(page)
  await page.context().setOffline(true)
  await openState(page, 'about')
  await reply(page, '进入')
  return page
}
async function restart(page: Page) {
  await page.reload()
  await page.locator('[data-screen=offlineIndex]').waitFor()
}
async function checkIn(page: Page) {
  await tap(page, '拍照签到')
  await shutter(page).click()
  await page.getByText('已签到，巡视中').waitFor()
}
async function describe(page: Page, words: string) {
  await shown(page).getByPlaceholder('请输入问题描述...').fill(words)
  await tap(page, /添加照片/)
  await page.getByRole('button', { name: '相机' }).click()
  await shutter(page).click()
}
async function submitReport(page: Page) {
  await shown(page).locator('.photos img').waitFor()
  await tap(page, '提交')
  await page.getByText('是否继续上报？').waitFor()
  await reply(page, '取消')
}
async function uploadAll(page: Page) {
  await shown(page).getByText('巡视记录(1)').waitFor()
  await shown(page).getByText('全选').click()
  await tap(page, '上传')
  await reply(page, '确定')
}
/** The visit is up, and so is the problem that was found there. */
async function succeeded(page: Page) {
  await page.getByText('巡视记录上传成功').waitFor()
  await reply(page, '确定')
}

/** The photos of each problem that has these words. */
const problemPhotos = (words: string) =>
  dangers(demoWorld())
    .filter(one => one.recordRemarks === words)
    .map(one => filesOf(demoWorld(), one.id, 'fxsb').length)
const stored = () => [...demoWorld().uploads.values()].filter(file => file.content.length > 1000).length

test('a visit and a problem outlast restarts without a network, and a cut upload brings each up once', async () => {
  const page = await inTheHills()
  const before = stored()
  await restart(page)
  await tap(page, /任务巡视/)
  await towerRow(page).getByRole('button', { name: '巡视' }).click()
  await checkIn(page)
  await photographUnits(page)
  await tap(page, '上报')
  await describe(page, '塔材锈蚀')
  await reply(page, '取消')
  await submitReport(page)
  await shown(page).getByText('塔材锈蚀').click()
  await page.getByText('保存在手机上，尚未上传').waitFor()
  await tap(page, '返回')
  await checkOut(page, '王芳')
  await towerRow(page).getByText('已完成').waitFor()

  await restart(page)
  await page.context().setOffline(false)
  await openState(page, 'offLine')
  const section = page.getByRole('region', { name: '巡视记录' })
  await section.getByText('(待上传:记录1条|图片3张)').waitFor()
  await section.getByRole('button').click()
  await reply(page, '确定')
  // the server takes the record, and its answer never arrives
  let posts = 0
  passAnswers((path, reply) => (path.endsWith('/addOlvuJobOP') && ++posts === 1 ? new Reply(-1) : reply))
  await uploadAll(page)
  await page.getByText('上传失败，请稍后尝试重新上传').waitFor()

  await restart(page)
  await openState(page, 'index')
  await tap(page, '离线记录还没有上传，点击查看')
  await page.locator('[data-screen=rgMyXunshiRecord_offline]').last().waitFor()
  await uploadAll(page)
  await succeeded(page)
  const made = visits(demoWorld()).filter(one => /^task-liwei.*l-qd-001$/.test(one.dayTaskId ?? ''))
  expect(made).toMatchObject([{ filepath: expect.any(String), photos: { length: 2 } }])
  expect(problemPhotos('塔材锈蚀')).toEqual([1])
  expect(stored() - before).toBe(4)
  expect(posts).toBe(1)
  await openState(page, 'offLine')
  await expect.poll(() => shown(page).getByText('暂无待上传数据').count()).toBe(3)
})

test("a day plan's tower is checked, reported on and visited without a network; then the leader finds it", async () => {
  const page = await inTheHills()
  const before = stored()
  await tap(page, /人工巡视/)
  await tap(page, /001-004号正常巡视/)
  await towerRow(page).getByRole('button', { name: '上报' }).click()
  await describe(page, '绝缘子自爆')
  await submitReport(page)

  await towerRow(page).getByRole('button', { name: '巡视' }).click()
  await shown(page).getByText('杆塔校验').click()
  await reply(page, '是')
  await tap(page, '获取位置')
  await tap(page, /拍照/)
  await shutter(page).click()
  await shown(page).locator('.photos img').waitFor()
  await tap(page, '提交')
  await told(page, '杆塔校验成功')

  await checkIn(page)
  for (const unit of await page.locator('.unit').all()) {
    await unit.getByRole('button', { name: '拍照' }).click()
    await shutter(page).click()
    await unit.locator('img').waitFor()
  }
  await checkOut(page, '王芳')
  await towerRow(page).getByText('已完成').waitFor()
  await tap(page, '返回')

  await page.context().setOffline(false)
  await tap(page, '巡视记录(1条待上传)')
  await uploadAll(page)
  await succeeded(page)
  const made = visits(demoWorld()).filter(one => one.dayTaskId === 'dp-1')
  expect(made).toMatchObject([{ filepath: expect.any(String), photos: { length: 4 } }])
  expect(problemPhotos('绝缘子自爆')).toEqual([1])
  expect(stored() - before).toBe(6)
  expect(dayPlan(demoWorld(), 'dp-1')!.towers.map(tower => tower.done)).toEqual([true, false, false, false])
  await openState(page, 'manualPatrolList')
  await tap(page, /001-004号正常巡视/)
  await shown(page)
    .getByRole('tab', { name: /已巡视/ })
    .click()
  await towerRow(page).getByText('已完成').waitFor()

  const leader = await openPhone()
  await login(leader, 'wangfang')
  await openState(leader, 'defectsUpgradesReportList')
  await leader.getByText('绝缘子自爆').waitFor()
})
