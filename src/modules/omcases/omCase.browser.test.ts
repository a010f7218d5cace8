/*
 * Plays one hazard case through on two browser phones: a lineman reports it, his leader sends him
 * a task and audits the case, and the lineman documents, files and finishes the work. The steps
 * form a chain, so none can be moved or left out: the leader finds the case by the title that the
 * lineman typed, and the lineman finds the task by the leader's description. Between the steps the
 * test waits for a text or picture that the step before brings about.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { fromMenu, login, openPhone, shutter } from '../../../test/e2e/browser'

/**
 * `exact` keeps '保存' from also matching '保存处理记录', and `last()` takes the match that stands latest
 * in the document when several buttons share a name.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last()
const screen = (page: Page, name: string) => page.locator(`[data-screen=${name}]`).last()
/**
 * The answer is looked for inside the group of its question, so a button with the same words
 * elsewhere on the page is not tapped.
 */
const choose = (page: Page, question: string, answer: string) =>
  page.getByRole('group', { name: question }).getByRole('button', { name: answer, exact: true }).click()
async function person(name: string) {
  // at the third tower of the 220kV line
  const page = await openPhone({ geolocation: { latitude: 36.662728, longitude: 117.060329 } })
  await login(page, name, '泉城供电公司(运检版)')
  return page
}
async function photograph(page: Page) {
  await page.getByRole('button', { name: '添加照片' }).last().click()
  await button(page, '相机').click()
  await shutter(page).click()
}

test('a case is reported, audited, documented, and handed to a lineman as a task', async () => {
  const [lineman, leader] = await Promise.all([person('liwei'), person('wangfang')])
  await fromMenu(lineman, '隐患上报')
  const form = screen(lineman, 'dangerRecordReport')
  await form.getByText('选附近杆塔').click()
  await lineman.getByText('220kV泉东线003号杆塔').last().click()
  await form.getByLabel('净空距离').fill('4.5')
  await form.getByLabel('隐患简题').fill('竹林逼近导线')
  await form.getByLabel('隐患来源').click()
  await button(lineman, '人工巡视').click()
  await form.getByPlaceholder('请输入隐患描述').fill('新竹已高过横担')
  await photograph(lineman)
  await lineman.getByText('拍照成功是否添加图片标记？').waitFor()
  await button(lineman, '取消').click()
  await button(lineman, '提交').click()
  // The report must be listed before the leader looks for it; without this wait his phone could
  // open the to-do list too early.
  await form.getByRole('button', { name: /竹林逼近导线/ }).waitFor()

  await fromMenu(leader, '运检待办')
  await leader.getByRole('button', { name: /竹林逼近导线/ }).click()
  const details = screen(leader, 'dangerRecordDetails')
  await details.getByText('4.5m').waitFor()
  await details.locator('.picture-grid img').waitFor()

  // The task is sent before the audit, since the audit takes the case off the leader's list.
  await button(leader, '派遣任务').click()
  await leader.getByText('派遣对象').click()
  await button(leader, '李伟').click()
  await leader.getByPlaceholder('请输入任务描述').fill('明天去砍竹')
  await button(leader, '派遣').click()

  await button(leader, '审核').click()
  await choose(leader, '审核结果', '通过')
  await choose(leader, '专业分类', '输电')
  await choose(leader, '详细分类', '树竹类')
  await choose(leader, '隐患级别', '一般隐患')
  await choose(leader, '处理方式', '班组处理')
  await photograph(leader)
  await leader.locator('.sheet-frame .photos img').waitFor()
  await button(leader, '提交').click()
  await leader.getByRole('alertdialog').getByRole('button', { name: '返回' }).click()
  await leader.getByRole('heading', { name: '待办' }).waitFor()
  // `count()` reads the page at once and does not wait, so the heading of the list has to be there
  // first.
  expect(await leader.getByRole('button', { name: /竹林逼近导线/ }).count()).toBe(0)

  // `evaluate` runs inside the lineman's open page, so the app's own `goto` changes the screen
  // without loading the page again.
  await lineman.evaluate(() => (window as any).goto('missionList'))
  await lineman.getByRole('button', { name: /明天去砍竹/ }).click()
  await screen(lineman, 'missionDetail').getByText('当前环节：主任审核').click()
  await lineman.getByRole('tab', { name: '处理', exact: true }).click()
  await lineman.getByText('记录类型').click()
  await button(lineman, '安全告知书').click()
  await button(lineman, '已接收').click()
  await lineman.getByPlaceholder('请输入处理描述').fill('户主已签收')
  await photograph(lineman)
  await screen(lineman, 'dangerRecordDetails').locator('.photos img').waitFor()
  await button(lineman, '保存处理记录').click()
  await lineman.getByRole('button', { name: /户主已签收/ }).waitFor()

  await lineman.getByRole('tab', { name: '档案' }).click()
  await button(lineman, '上传档案').click()
  await button(lineman, '砍伐协议').click()
  await photograph(lineman)
  await screen(lineman, 'recordFiles').locator('.photos img').waitFor()
  await button(lineman, '保存').click()
  await lineman.getByText('档案（已完成50%）').waitFor()

  await lineman.goBack()
  await button(lineman, '完成任务').click()
  await lineman.getByRole('tab', { name: '已处理' }).click()
  // The description is looked for within the list's screen, since the same text may also stand in
  // the task's details.
  await screen(lineman, 'missionList').getByText('明天去砍竹').waitFor()
})
