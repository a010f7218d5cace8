/*
 * Runs two courses of acceptance work in a browser: one with signal, from the task on the home
 * screen to the end of its towers, and one that begins without signal and uploads later. Both
 * finish a defect by opening it on a second phone as the reviewer, which proves that it reached
 * the server with its photo.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { plans } from '../../../demo/acceptance/plans'
import { openState } from '../../../test/browserPhone'
import { demoWorld, fromMenu, login, openPhone, screenOf, shutter, speak, tap, told } from '../../../test/e2e/browser'

/**
 * Taps the choices in the order given, all in the dialog that one tap on the field opens. The
 * match is exact, so a choice whose text merely contains another is not taken for it.
 */
async function choose(page: Page, field: string, ...choices: string[]) {
  await page.locator('.van-field:visible', { hasText: field }).last().click()
  for (const choice of choices) await page.getByRole('dialog').getByText(choice, { exact: true }).last().click()
}
async function describeAndPhotograph(page: Page, category: string) {
  await choose(page, '部件类型', '杆塔')
  await choose(page, '部件种类', '横担')
  await choose(page, '缺陷类别', category)
  await tap(page, /添加照片/)
  await tap(page, '相机')
  await shutter(page).click()
  await page.locator('.photos img').waitFor()
}
async function reviewerOpens(description: string) {
  const page = await openPhone()
  await login(page, 'sunhao')
  await fromMenu(page, '验收缺陷审核')
  await page.getByText(description).click()
  // `naturalWidth` is 0 until the picture has loaded, so this waits for the image itself and not
  // just for its element.
  await page.waitForFunction(
    () => document.querySelector<HTMLImageElement>('[data-screen=lineYsShenhe] img')?.naturalWidth,
  )
  return page
}

test("from the home's task to a tower's drawing, a defect, and the end of its towers", async () => {
  const page = await openPhone()
  await login(page, 'yangfan')
  await page.getByRole('button', { name: /今日验收任务.*1\s*项/ }).click()
  const towers = screenOf(page, 'woderenwuForTower')
  await towers.getByText('110kV东山线 007').click()
  await tap(page, '台账')
  // Listening starts before the tap, or the new page could open unnoticed.
  const viewer = page.context().waitForEvent('page')
  await tap(page, /查看图纸/)
  await viewer
  await page.bringToFront()
  await tap(page, '返回')

  await towers.getByText('110kV东山线 007').click()
  await tap(page, '上报缺陷')
  await describeAndPhotograph(page, '锌层破损')
  await tap(page, '提交')
  await told(page, '上报成功！')
  await reviewerOpens('横担锌层破损')

  await openState(page, 'woderenwuForList')
  await page.locator('.row', { hasText: '001-012' }).getByRole('button', { name: '结束验收' }).click()
  await towers.getByText('已选择【11个】').waitFor()
  // Unticks one of the 11 towers, which leaves the 10 that the button names.
  await towers.getByText('110kV东山线 002').last().click()
  await tap(page, '结束 10 基')
  await tap(page, '确定')
  await page.getByText('所选杆塔已完成验收').waitFor()
  const { ended } = plans(demoWorld()).find(plan => plan.id === 'plan-1')!
  // 10 towers were ended just now, so one of the 11 had been ended before; 002 is still open.
  expect(ended.length).toBe(11)
  expect(ended).not.toContain('l-ds-002')
})

test('a defect is saved without signal, outlasts a restart, is changed, and reaches the reviewer with its files', async () => {
  const page = await openPhone()
  // the new line is that of his team, whose towers come with the login
  await login(page, 'yangfan')
  await openState(page, 'offLine')
  // Both downloads have to finish while there is signal, before the requests are cut off below.
  for (const name of ['基础数据', '验收缺陷库']) {
    const section = page.getByRole('region', { name })
    await section.getByRole('button', { name: '下载' }).click()
    await section.getByText('已完成').waitFor()
  }
  // Requests with this path fail as if the phone had no network, until `unrouteAll` lets them
  // through again.
  await page.context().route(/\/qav\//, route => route.abort('internetdisconnected'))

  await openState(page, 'ysdangerReport_offline')
  await choose(page, '杆塔', '110kV东山线009')
  await describeAndPhotograph(page, '缺失')
  await speak(page)
  await tap(page, '保存')
  await page.getByText('是否继续上报？').waitFor()
  await tap(page, '取消')
  await page.getByText('未提交', { exact: true }).waitFor()

  await page.reload()
  await page.locator('[data-screen]').first().waitFor()
  await openState(page, 'myDangerRecord_offline')
  await tap(page, '修改')
  await choose(page, '缺陷部位', '右相', '左相')
  await tap(page, /^确定/)
  await tap(page, '提交')
  // The two positions are joined in the order they were tapped, ahead of the part and the
  // category.
  await screenOf(page, 'myDangerRecord_offline').getByText('右相,左相横担缺失').waitFor()

  await page.context().unrouteAll()
  await page.getByText('全选').click()
  await tap(page, '上传')
  await tap(page, '确定')
  await page.getByText('手机上没有待上传的验收缺陷').waitFor()
  const reviewer = await reviewerOpens('右相,左相横担缺失')
  // `reviewerOpens` has already waited for the photo; this shows that the voice note came along
  // too.
  await screenOf(reviewer, 'lineYsShenhe').locator('.voice-bar').waitFor()
})
