import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { openState } from '../../../test/browserPhone'
import { fromMenu, login, openPhone, screenOf, tap } from '../../../test/e2e/browser'

test('a sag is rated while it is typed, saved, and opened by a colleague', async () => {
  const page = await openPhone()
  await login(page, 'yangfan')
  await fromMenu(page, '档端法弧垂')
  await tap(page, '新增')
  const form = screenOf(page, 'addFacheLine')
  const place = { 电压等级: '110kV', 线路名称: '110kV东山线', 极相: 'B相', 桩号: '003 - 004' }
  for (const [label, choice] of Object.entries(place)) {
    await form.getByText(label, { exact: true }).click()
    await tap(page, choice)
  }
  await expect.poll(() => form.getByLabel('观测档距').inputValue()).toBe('381 m')
  const typed = { 实测温度: '15', 仪高: '1.5', 绝缘子串长: '1.5' }
  for (const [label, text] of Object.entries(typed)) await form.getByLabel(label).pressSequentially(text)
  async function sight(label: string, ...parts: string[]) {
    for (const [at, part] of parts.entries()) await form.getByLabel(label + '度分秒'[at], { exact: true }).fill(part)
  }
  await sight('悬挂点垂直角度', '5', '0', '0')
  await form.getByText('测量结果：自动计算').waitFor()
  await sight('弧垂点垂直角度', '4', '50', '0')
  await form.getByText('测量结果：不合格').waitFor()

  // on the way to a new angle its parts are those of no possible one
  await sight('悬挂点垂直角度', '4', '55')
  await form.getByLabel('弧垂点垂直角度度').focus()
  expect(await form.getByLabel('弧垂点垂直角度分').inputValue()).toBe('50')
  await sight('悬挂点垂直角度', '4', '0')
  await form.getByLabel('仪高').focus()
  await page.getByText('弧垂点垂直角度不能大于悬挂点垂直角度！').waitFor()
  await tap(page, '确定')
  await sight('悬挂点垂直角度', '5')
  await sight('弧垂点垂直角度', '4', '54', '0')
  await form.getByText('测量结果：优秀').waitFor()
  await tap(page, '提交')
  await page.getByText('测量记录为合格，确定提交吗？').waitFor()
  await tap(page, '确定')
  const rowOn = (phone: Page) => screenOf(phone, 'facheLine').locator('.row', { hasText: '003 - 004' })
  await rowOn(page).waitFor()

  const colleague = await openPhone()
  await login(colleague, 'wangfang')
  await openState(colleague, 'facheLine')
  await rowOn(colleague).getByText('B相').click()
  const record = screenOf(colleague, 'editFacheLine')
  await record.getByText('测量结果：优秀').waitFor()
  const shown = await Promise.all(
    ['实测弧垂', '设计弧垂', '测量人'].map(label => record.getByLabel(label).inputValue()),
  )
  expect(shown).toEqual(['10.76848078 m', '10.76000000 m', '杨帆'])
})
