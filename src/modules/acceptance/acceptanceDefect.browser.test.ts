/*
 * Takes one defect through its whole course in a browser: reported and submitted by one user,
 * reviewed by a second, then rechecked by the first. Each stage needs the state that the one
 * before it left on the server, so the order of the steps cannot change.
 */
import type { Page } from 'playwright-core'
import { test } from 'vitest'
import { fromMenu, phoneOf, shutter, tap, told } from '../../../test/e2e/browser'

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).filter({ visible: true })
async function choose(page: Page, label: string, text: string) {
  await page.getByLabel(label).last().click()
  await tap(page, text)
}
async function photograph(page: Page) {
  await button(page, '添加照片').click()
  await tap(page, '相机')
  await shutter(page).click()
  // The delete button appears with the picture, so waiting for it keeps the next step from running
  // ahead of the photo.
  await button(page, '删除图片').first().waitFor()
}
const rowOf = (page: Page, hasText: RegExp) => page.locator('.row:visible', { hasText })
const defect = /110kV东山线002.*横担螺栓缺失/

test('a defect of a new line is saved, submitted, reviewed and found eliminated', async () => {
  const yangfan = await phoneOf('yangfan', '验收缺陷上报')
  await tap(yangfan, '附近杆塔')
  await tap(yangfan, '110kV东山线002')
  await choose(yangfan, '部件类型', '杆塔')
  await choose(yangfan, '部件种类', '横担')
  await choose(yangfan, '缺陷位置', '螺栓')
  await button(yangfan, /^确定/).click()
  await photograph(yangfan)
  // nothing of it is lost to a restart
  await yangfan.reload()
  await fromMenu(yangfan, '验收缺陷上报')
  await yangfan.getByText('未提交的内容').waitFor()
  await tap(yangfan, '保存')
  await rowOf(yangfan, /110kV东山线002.*未提交/).click()
  await tap(yangfan, '修改')
  await choose(yangfan, '缺陷类别', '缺失')
  await tap(yangfan, '提交')
  // The row now names the missing bolt, because the category was chosen only after the first save.
  await rowOf(yangfan, /002.*缺陷审核.*横担螺栓缺失/).waitFor()

  const sunhao = await phoneOf('sunhao', '验收缺陷审核')
  await rowOf(sunhao, defect).click()
  await sunhao.locator('.picture-grid img').waitFor()
  for (const answer of ['是', '缺陷', '通过']) await tap(sunhao, answer)
  await tap(sunhao, '提交审核')
  await told(sunhao, '审核成功!')

  const again = await phoneOf('yangfan', '验收缺陷复检')
  await rowOf(again, defect).click()
  await tap(again, '已消缺')
  await again.getByLabel('复检意见').fill('已补装')
  await photograph(again)
  await tap(again, '提交复检')
  await told(again, '操作成功!')
  await again.getByRole('tab', { name: '已消缺' }).click()
  await rowOf(again, defect).click()
  // Looking only inside the recheck section keeps the photo of the first report from passing for
  // that of the recheck.
  const rechecks = again.locator('[data-screen=lineYsDetail] [data-section=复检记录]')
  await rechecks.getByText('已补装').waitFor()
  await rechecks.locator('img').waitFor()
})
