/*
 * Takes a guarding task through its steps, with each user on a phone of his own. A tapped message
 * leads one user to a signature and another to the step that waits for him. Then the holder of a
 * step signs and sends it on, and a lead finds the same tower one step further.
 */
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { fromMenu, login, openPhone, signOnPad } from './browser'

const screenOf = (page: Page, state: string) => page.locator(`[data-screen=${state}]`)
/**
 * A click on a locator that fits several buttons throws, so the last match is taken.
 */
const tap = (within: Page | Locator, name: string | RegExp) => within.getByRole('button', { name }).last().click()
const rowWith = (list: Locator, text: string) => list.locator('.row', { hasText: text }).first()

test('a message asks for a signature, and another leads to the step that waits', async () => {
  const page = await openPhone()
  await login(page, 'wangfang')
  await fromMenu(page, '我的消息')
  await page.getByText('蹲守任务待签名').first().click()
  await screenOf(page, 'signaByMes').getByText('专责审核').waitFor()
  await signOnPad(page)
  await page.getByText('签名成功！').waitFor()

  const engineer = await openPhone()
  await login(engineer, 'sunhao')
  await fromMenu(engineer, '我的消息')
  await engineer.getByText('蹲守任务待办理').first().click()
  const detail = screenOf(engineer, 'yjDsTaskDetail')
  await detail.getByRole('button', { name: '退回' }).waitFor()
})

test('who holds a step signs and sends it on; a lead then sees the next one, and can only look', async () => {
  const holder = await openPhone()
  await login(holder, 'zhaolei')
  await fromMenu(holder, '外委蹲守任务')
  const list = screenOf(holder, 'yjDsTaskList')
  await tap(rowWith(list, '泉东线003号杆塔'), '办理')
  const detail = screenOf(holder, 'yjDsTaskDetail')
  await tap(detail, '申请终结')
  // Tapped without a signature, the button brings up only this demand; it is tapped again once the
  // signature shows.
  await tap(holder.getByRole('alertdialog').filter({ hasText: '请先签名，才能提交！' }), '确定')
  await detail.getByPlaceholder('请输入审批意见').fill('现场吊车已撤离')
  await tap(detail, '签名')
  await signOnPad(holder)
  await detail.getByRole('img', { name: '签名' }).waitFor()
  await tap(detail, '申请终结')
  await holder.getByText('保存成功！').waitFor()
  await rowWith(list, '泉东线003号杆塔').waitFor({ state: 'detached' })

  const lead = await openPhone()
  await login(lead, 'wangfang')
  await fromMenu(lead, '外委蹲守查询')
  await rowWith(screenOf(lead, 'yjDundianList'), '泉东线003号杆塔').click()
  const shown = screenOf(lead, 'yjDsTaskDetail')
  await shown.getByText('蹲守任务查看').waitFor()
  await shown.getByText('终结审核').waitFor()
  await shown.getByText('申请终结：现场吊车已撤离').waitFor()
  // `count()` does not wait: the texts above must have appeared first, or a screen still empty
  // would pass.
  expect(await shown.locator('.screen-foot').count()).toBe(0)
})
