import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { supervisions } from '../../../demo/safety/checklists'
import { demoWorld, field, phoneOf, screenOf, shutter, tap } from '../../../test/e2e/browser'

/** Judges every point of the node that is open, and goes on. */
async function fillNode(node: Locator, page: Page, title: string) {
  await node.getByRole('heading', { name: title, exact: true }).waitFor()
  await node.getByRole('button', { name: '合格', exact: true }).first().click()
  for (const judgement of await node.locator('.van-cell--clickable').all()) {
    await judgement.click()
    await page.getByRole('button', { name: '符合', exact: true }).click()
  }
  await tap(node, '下一步')
}

test('a supervisor begins a record, photographs a node, leaves, goes on and ends it; a colleague reads it', async () => {
  const page = await phoneOf('wangfang', '安全监督')
  await tap(page, '新增监督')
  const form = screenOf(page, 'aqgkReport')
  await field(form, '作业类型').click()
  await tap(page, '检修作业')
  await field(form, '附近杆塔').click()
  await page.getByRole('button', { name: '号杆塔' }).first().click()
  await field(form, '作业内容').locator('textarea').fill('更换防振锤')
  await tap(form, '下一步')
  await form.getByRole('heading', { name: '作业准备', exact: true }).waitFor()
  await form.getByRole('button', { name: '拍照' }).first().click()
  await shutter(page).click()
  await form.getByRole('img', { name: '照片' }).waitFor()
  await fillNode(form, page, '作业准备')
  await form.getByRole('heading', { name: '现场作业', exact: true }).waitFor()
  await tap(form, '返回')

  const list = screenOf(page, 'aqgkRecordList')
  await list.getByText('更换防振锤').click()
  await tap(page, '继续监督')
  const rest = screenOf(page, 'aqgkRecordModify')
  await fillNode(rest, page, '现场作业')
  await fillNode(rest, page, '作业终结')
  await list.locator('.row', { hasText: '更换防振锤' }).getByText('已完成').waitFor()

  const colleague = await phoneOf('sunhao', '安全监督')
  await colleague.getByText('更换防振锤').click()
  const details = screenOf(colleague, 'aqgkRecordDetails')
  await details.getByText('现场清理干净').waitFor()
  expect(await details.getByRole('img', { name: '照片' }).count()).toBe(1)
  expect(supervisions(demoWorld())[0]).toMatchObject({ remark: '更换防振锤', status: '2' })
})
