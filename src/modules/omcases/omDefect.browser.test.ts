/*
 * Plays one serious defect through on three browser phones: the lineman reports it at the tower,
 * the technician and then the section review it, the lineman repairs it, and both reviewers accept
 * the repair. `takeUp` and `send` frame the work of each step after the report: the one opens the
 * defect and gives an opinion, the other sends it and checks that it has left the list. The list
 * shows the defect by its tower's name, so a second defect at that tower would make `row`
 * ambiguous.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { checkIn, fromMenu, login, openPhone, shutter } from '../../../test/e2e/browser'

/**
 * Without `last()` this locator must match a single button when it is clicked, as Playwright
 * refuses a click on several; where a name occurs more than once the caller narrows it, as for
 * '上报'.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const choose = (page: Page, question: string, answer: string) =>
  page.getByRole('group', { name: question }).getByRole('button', { name: answer, exact: true }).click()
const dialog = (page: Page, name: string) => page.getByRole('alertdialog').getByRole('button', { name }).click()
/**
 * Limited to the review list's own screen, because the tower's name also appears on others, such
 * as the check-in.
 */
const row = (page: Page) =>
  page.locator('[data-screen=recordShenHeYJ] .danger-row', { hasText: '220kV泉东线003号杆塔' })

/** Opens the defect from what waits for the user, and gives his opinion. */
async function takeUp(page: Page, opinion: string) {
  await page.getByRole('tab', { name: '我的待办' }).click()
  await row(page).click()
  await page.getByPlaceholder('长按审核人头像').fill(opinion)
}
/** Sends the step, and goes back to the list, which the defect has left. */
async function send(page: Page, { reviews = false } = {}) {
  await button(page, '审核').click()
  // The two reviews bring up one more dialog, which is declined, before the confirmation; the
  // repair and the acceptances go straight to the confirmation.
  if (reviews) await dialog(page, '取消')
  await dialog(page, '确定')
  await dialog(page, '返回')
  await page.getByRole('heading', { name: '缺陷管理' }).waitFor()
  // `count()` does not wait, so it is read after the list's heading has appeared.
  expect(await row(page).count()).toBe(0)
}

test('a serious defect goes from the tower through both reviews and its repair to the last acceptance', async () => {
  const atTower = { geolocation: { latitude: 36.662728, longitude: 117.060329 } }
  // The lineman's phone alone gets a position, since he is the one who checks in at a tower.
  const [lineman, technician, section] = await Promise.all([openPhone(atTower), openPhone(), openPhone()])
  // The keys are the login names, paired with the phones on which they are used.
  const phones = Object.entries({ liwei: lineman, sunhao: technician, liuyang: section })
  await Promise.all(phones.map(([name, page]) => login(page, name, '泉城供电公司(运检版)')))

  await checkIn(lineman, '220kV泉东线003号杆塔')
  await button(lineman, '上报').last().click()
  const form = lineman.locator('[data-screen=defectsReportYJ]')
  await form.getByPlaceholder('请输入关键字').fill('钢帽')
  await button(lineman, '评估').click()
  await lineman.getByText('钢帽锈蚀见麻坑').click()
  await form.getByText('瓷绝缘子').waitFor()
  await form.getByLabel('检修类型').click()
  await button(lineman, '计划检修').click()
  await form.getByPlaceholder('请输入问题描述...').fill('C相钢帽锈蚀严重')
  await form.getByRole('button', { name: '添加照片' }).click()
  await button(lineman, '相机').click()
  await shutter(lineman).click()
  await lineman.getByText('拍照成功是否添加图片标记？').waitFor()
  await dialog(lineman, '取消')
  await button(lineman, '提交').click()
  await lineman.getByText('是否继续上报？').waitFor()
  await dialog(lineman, '取消')
  await lineman.getByText('已签到，巡视中').waitFor()

  await fromMenu(technician, '缺陷管理')
  await takeUp(technician, '需更换')
  await choose(technician, '审核结果', '通过')
  await choose(technician, '物资', '上报物资')
  await technician.getByLabel('物资名称').fill('瓷绝缘子')
  await send(technician, { reviews: true })

  await section.evaluate(() => (window as any).goto('recordShenHeYJ'))
  await takeUp(section, '同意')
  await choose(section, '审核结果', '通过')
  await choose(section, '物资', '无需物资')
  await send(section, { reviews: true })

  await lineman.evaluate(() => (window as any).goto('recordShenHeYJ'))
  await takeUp(lineman, '已更换')
  await button(lineman, '消缺拍照').click()
  await button(lineman, '相机').click()
  await shutter(lineman).click()
  await lineman.locator('[data-section="处理图片"] .photos img').waitFor()
  await send(lineman)

  // The acceptances run one after the other, technician before section, as the reviews did; a
  // `Promise.all` would lose that order.
  for (const page of [technician, section]) {
    // Going to another tab first makes the tap on '我的待办' in `takeUp` a real change of tab.
    await page.getByRole('tab', { name: '未闭环' }).click()
    await takeUp(page, '验收合格')
    await page.locator('[data-section="处理图片"] .picture-grid img').waitFor()
    await choose(page, '审核意见', '同意')
    await send(page)
  }
  await lineman.getByRole('tab', { name: '缺陷查询' }).click()
  await row(lineman).getByText('已闭环').waitFor()
})
