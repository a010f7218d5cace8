import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { baseRecords, dayReports } from '../../../demo/staff/health'
import { demoWorld, field, fromMenu, login, openPhone, screenOf, showCode, tap } from '../../../test/e2e/browser'

async function chooseIn(page: Page, form: Locator, label: string, choice: string) {
  await field(form, label).click()
  await page.getByRole('button', { name: choice, exact: true }).last().click()
}

test('a lineman reports his health for the day, and amends the report from the list', async () => {
  const page = await openPhone()
  await login(page, 'liwei')
  await fromMenu(page, /健康上报$/)
  const form = screenOf(page, 'dayReport')
  await chooseIn(page, form, '健康状态', '健康')
  await field(form, '上午体温').locator('input').fill('36.5')
  await field(form, '共同居住人').locator('input').fill('父母 两人')
  await chooseIn(page, form, '居住人健康', '健康')
  await tap(form, '提交')
  const list = screenOf(page, 'sysUserHealthDayList')
  await list.getByText('上午36.5℃').click()
  const details = screenOf(page, 'sysDayReportDetails')
  await field(details, '上午体温').locator('input').fill('37.6')
  await chooseIn(page, details, '健康状态', '发热')
  await tap(details, '提交')
  await list.getByText('上午37.6℃').waitFor()
  const own = dayReports(demoWorld()).filter(one => one.userId === 'u-liwei')
  expect(own).toHaveLength(4)
  expect(own.at(-1)).toMatchObject({ healthStatus: '2', liveTogether: '父母 两人' })
})

test('who enters a site fills in his record and shows his code; the team leader scans it and lets him in', async () => {
  const page = await openPhone()
  await login(page, 'zhaolei')
  await fromMenu(page, '入场申请')
  await page.getByAltText('入场二维码').waitFor()
  await tap(page, '填写健康基础信息')
  const record = screenOf(page, 'sysUserBaseHealth')
  await chooseIn(page, record, '人员类别', '外协人员')
  await tap(record, '提交')
  await record.waitFor({ state: 'detached' })

  const leader = await openPhone()
  await login(leader, 'wangfang')
  await fromMenu(leader, '入场审核')
  const review = screenOf(leader, 'examine')
  await tap(review, '扫描二维码')
  await showCode(leader, 'u-zhaolei')
  await chooseIn(leader, review, '审核状态', '通过')
  await tap(review, '提交')
  // the next one can show his code
  await review.getByText('请扫描入场人员').waitFor()
  expect(baseRecords(demoWorld()).get('u-zhaolei')).toMatchObject({ userType: '2', shenheStatus: '1' })
})
