import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { workTasks } from '../../../demo/register/repairs'
import { photos, recordOf, statuses } from '../../../demo/register/store'
import { demoWorld, fromMenu, login, openPhone, screenOf, shutter, told } from '../../../test/e2e/browser'

async function photograph(page: Page) {
  await page.getByRole('button', { name: '添加照片' }).last().click()
  await page.getByRole('button', { name: '相机' }).click()
  await shutter(page).click()
  await page.locator('.photos img').waitFor()
}

test('a crew ticks and photographs the defects of a work task, and saves the repair; the task leaves the list', async () => {
  const page = await openPhone()
  await login(page, 'zhouqiang')
  await page.getByText('审批', { exact: true }).click()
  const task = screenOf(page, 'dshwjlistDangerRecord').locator('.row', { hasText: '500kV泰泉I线消缺' })
  await task.click()
  const rows = screenOf(page, 'wkRepairDefectList').locator('.row')
  await rows.nth(3).waitFor()
  for (const row of await rows.all()) await row.click()
  await page.getByRole('button', { name: '下一步' }).click()

  const form = screenOf(page, 'wkRepair')
  await form.getByText('工作班组').click()
  await page.getByRole('button', { name: '输电检修班' }).click()
  await page.getByRole('button', { name: /^确定/ }).click()
  for (const [role, name] of [
    ['工作负责人', '周强'],
    ['验收人', '孙浩'],
  ]) {
    await form.getByText(role).click()
    await page.getByRole('button', { name }).click()
    await page.getByPlaceholder('请输入姓名').waitFor({ state: 'detached' })
  }
  await form.getByText('结束时间').click()
  await page.locator('.date-sheet .van-picker__confirm').click()
  await photograph(page)
  await told(page, '图片上传成功！')
  await form.getByRole('button', { name: '提交' }).click()
  await screenOf(page, 'wkRepairDefectList').waitFor({ state: 'detached' })
  await task.waitFor({ state: 'detached' })

  const { defectIds } = workTasks(demoWorld()).find(({ id }) => id === 'work-l-tq')!
  const repaired = defectIds.filter(id => recordOf(demoWorld(), 'defect', id)?.status === statuses.eliminated)
  expect(repaired).toEqual(defectIds)
  expect(photos(demoWorld()).filter(({ fileType }) => fileType === '2')).toMatchObject([{ opid: defectIds.at(-1) }])
})

test('a control patrol of a hazard is added with a photo, and read', async () => {
  const page = await openPhone()
  await login(page, 'liwei')
  await fromMenu(page, '隐患管控巡视')
  const hazard = screenOf(page, 'hazardTourList').locator('.row').first()
  await hazard.getByRole('button', { name: '添加巡视' }).click()
  const form = screenOf(page, 'hazardTourAdd')
  await form.getByRole('button', { name: '否', exact: true }).click()
  await form.getByText('采取措施').click()
  await page.getByRole('button', { name: '设置警示标志' }).click()
  await form.getByPlaceholder('请输入处理情况').fill('已立限高警示牌')
  await photograph(page)
  await form.getByRole('button', { name: '保存' }).click()
  await form.waitFor({ state: 'detached' })

  await hazard.getByRole('button', { name: '巡视详情' }).click()
  const visit = screenOf(page, 'hazardTourDetail').locator('.fold', { hasText: '已立限高警示牌' })
  await visit.getByText('设置警示标志').waitFor()
  const picture = await visit.locator('img').getAttribute('src')
  expect((await page.request.get(picture!)).ok()).toBe(true)
})
