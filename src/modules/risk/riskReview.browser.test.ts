import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { login, openPhone, told } from '../../../test/e2e/browser'

const open = (page: Page, screen: string) => page.evaluate(name => (window as any).goto(name), screen)
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })
/** Chooses the answer of one question in the open sheet or screen. */
const choose = (page: Page, question: string, answer: string) =>
  page.getByRole('group', { name: question }).last().getByRole('button', { name: answer, exact: true }).click()

/** Means the decision, and goes back to the list instead of on to the next record. */
async function save(page: Page) {
  await button(page, '确定').click()
  await told(page, '保存成功！')
  await page.getByRole('alertdialog').getByRole('button', { name: '返回' }).click()
}

test('a defect is reviewed by the team leader, repaired by its owner, and closed', async () => {
  const [leader, lineman] = await Promise.all([openPhone(), openPhone()])
  await Promise.all([login(leader, 'wangfang'), login(lineman, 'liwei')])

  await open(leader, 'daiBanForDangerUpgrades3')
  const toDo = leader.locator('.danger-row')
  await toDo.first().waitFor()
  const before = await toDo.count()
  const row = (page: Page) => page.locator('.danger-row', { hasText: '220kV泉东线002号杆塔' })
  await row(leader).click()
  await button(leader, '审核').click()
  await choose(leader, '审核结果', '通过')
  await button(leader, '提交').click()
  await leader.getByText('还有未选择的项...').waitFor()
  await choose(leader, '处理方式', '班组处理')
  await choose(leader, '巡视周期', '每周')
  await choose(leader, '通知领导', '否')
  await leader.getByLabel('审核意见').fill('三天内更换')
  await button(leader, '提交').click()
  await save(leader)
  // the list knows without asking again
  await leader.getByRole('heading', { name: '待办' }).waitFor()
  expect(await row(leader).count()).toBe(0)
  expect(await toDo.count()).toBe(before - 1)

  await open(lineman, 'recordTask')
  await row(lineman).click()
  await lineman.getByText('三天内更换').waitFor()
  await button(lineman, '消缺').click()
  await told(lineman, '消缺申请必须进行消缺拍照...')
  await lineman.getByText('消缺拍照', { exact: true }).click()
  await button(lineman, '相机').click()
  await lineman.locator('.camera-shutter').click()
  await lineman.locator('[data-section="处理图片"] .photos img').waitFor()
  await button(lineman, '消缺').click()
  await save(lineman)

  await open(leader, 'recordUpgradesShenHe')
  await row(leader).getByText('风险闭环审核').click()
  await leader.getByText('全部处理图片').click()
  await leader.locator('[data-screen=imageDetail] .picture-grid img').waitFor()
  await leader.goBack()
  await button(leader, '审核').click()
  await choose(leader, '消缺结果', '通过')
  await button(leader, '提交').click()
  await save(leader)
  await open(lineman, 'recordUpgradesShenHe')
  await lineman.getByRole('tab', { name: '缺陷查询' }).click()
  await row(lineman).getByText('已闭环').waitFor()
})

test('several risks are decided at once', async () => {
  const page = await openPhone()
  await login(page, 'wangfang')
  await open(page, 'defectsUpgradesReportList')
  const rows = page.locator('.danger-row')
  await rows.first().waitFor()
  const before = await rows.count()
  await page.getByRole('checkbox').nth(0).click()
  await page.getByRole('checkbox').nth(1).click()
  await page.getByText('已选择【2个】').waitFor()
  await button(page, '批量审核').click()
  await choose(page, '审核结果', '不通过')
  await button(page, '提交').click()
  await button(page, '确定').click()
  await page.waitForFunction(count => document.querySelectorAll('.danger-row').length === count, before - 2)
  await page.getByText('已选择【0个】').waitFor()
})
