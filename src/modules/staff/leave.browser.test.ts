import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { leaves } from '../../../demo/staff/leave'
import {
  demoWorld,
  field,
  fromMenu,
  login,
  openPhone,
  rowWith,
  screenOf,
  signOnPad,
  tap,
} from '../../../test/e2e/browser'

async function submitTo(page: Page, approver: string) {
  await tap(screenOf(page, 'rsApplyForm'), '提交申请')
  await page.locator('.row-sheet').getByText(approver).click()
  await tap(page.locator('.row-sheet'), /^确定/)
  await screenOf(page, 'rsApplyForm').waitFor({ state: 'detached' })
}
async function decide(page: Page, reason: string, decision: '同意' | '驳回') {
  const list = screenOf(page, 'rsApplyList')
  await list.getByText('待我审批').click()
  await tap(rowWith(list, reason), '去审批')
  const form = screenOf(page, 'rsApplyForm')
  await form.getByPlaceholder('请输入审批意见').fill(decision === '驳回' ? '当日有检修任务' : '注意安全')
  await tap(form, '手写签名')
  await signOnPad(page)
  await form.getByRole('button', { name: decision, exact: true }).click()
  await screenOf(page, 'rsApplyForm').waitFor({ state: 'detached' })
}

test('a lineman withdraws his leave and submits it again; his leader first rejects it, then signs for it', async () => {
  const page = await openPhone()
  await login(page, 'liwei')
  await fromMenu(page, '请假申请')
  const list = screenOf(page, 'rsApplyList')
  await tap(list, '新建申请')
  const form = screenOf(page, 'rsApplyForm')
  await field(form, '类型').click()
  await tap(page, '事假')
  for (const label of ['开始时间', '结束时间']) {
    await field(form, label).click()
    await tap(page.locator('.date-sheet'), '确定')
  }
  await field(form, '请假事由').locator('textarea').fill('参加家长会')
  await submitTo(page, '王芳')
  const row = rowWith(list, '参加家长会')
  await row.getByText('共1天').waitFor()

  await tap(row, '撤回')
  await tap(page.getByRole('alertdialog'), '确定')
  await row.getByText('已撤回').waitFor()
  await tap(row, '重新提交')
  await submitTo(page, '王芳')

  const leader = await openPhone()
  await login(leader, 'wangfang')
  await fromMenu(leader, '请假审批')
  await decide(leader, '参加家长会', '驳回')

  await list.getByText('我已审批').click()
  await list.getByText('我的申请').click()
  await row.getByText('已驳回').waitFor()
  await tap(row, '重新提交')
  await form.getByText('驳回：当日有检修任务').waitFor()
  await submitTo(page, '王芳')
  await decide(leader, '参加家长会', '同意')
  await list.getByText('我已审批').click()
  await list.getByText('我的申请').click()
  await row.getByText('已通过').waitFor()
  expect(leaves(demoWorld()).find(one => one.applyReason === '参加家长会')?.history).toHaveLength(5)
})
