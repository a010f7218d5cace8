import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { labelText } from '../../../demo/materials/stock'
import { fromMenu, phoneOf, showCode, signOnPad } from '../../../test/e2e/browser'
import { backHome } from '../../../test/browserPhone'

const button = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true }).filter({ visible: true }).last()
const field = (page: Page, name: string) => page.getByRole('textbox', { name }).filter({ visible: true })
const shown = (page: Page, text: string | RegExp) => page.getByText(text).filter({ visible: true }).first()
async function tapInsulator(page: Page) {
  await button(page, /^绝缘子 /).click()
  await button(page, /^复合绝缘子 FXBW/).click()
}

test('what a buyer has received is scanned into its cargo space, and is then in stock', async () => {
  const buyer = await phoneOf('sunhao', '采购收料单')
  await field(buyer, '申请备注').fill('迎峰度夏备品')
  await button(buyer, /添加物资/).click()
  await tapInsulator(buyer)
  await button(buyer, '确定(1)').click()
  await field(buyer, '申请数量').first().fill('2')
  await button(buyer, '保存').click()
  await shown(buyer, '保存成功！').waitFor()

  const page = await phoneOf('tianjing', '入库管理')
  await shown(page, '迎峰度夏备品').click()
  await button(page, '物资入库').click()
  await button(page, /^入库方式 /).click()
  await button(page, '扫码入库').click()
  for (const [at, serial] of [38, 39].entries()) {
    await button(page, /扫码$/).click()
    await showCode(page, labelText(serial))
    await shown(page, `入库物资（${at + 1}）`).waitFor()
  }
  await page.getByRole('checkbox', { name: '全选' }).click()
  await button(page, '批量选择货位').click()
  await button(page, /扫描货位码/).click()
  await showCode(page, labelText(3))
  await page.getByRole('button', { name: /A-2-1/, pressed: true }).waitFor()
  await button(page, '确定').click()
  await field(page, '物资数量').fill('2')
  await button(page, '入库').click()
  await shown(page, '入库成功！').waitFor()
  await shown(page, '已入库').waitFor()
  await backHome(page)

  await fromMenu(page, '入库管理')
  await page.getByRole('tab', { name: '已入库' }).click()
  await shown(page, '迎峰度夏备品').waitFor()
  await backHome(page)
  await fromMenu(page, '实时库存')
  await button(page, /^物资名称 /).click()
  await tapInsulator(page)
  await button(page, '查询').click()
  await shown(page, '共 5 条').waitFor()
  expect(await page.getByText('货位：A-2-1').count()).toBe(5)
})

test('an arrival is recorded and signed by its inspector, and accepted when the head has signed', async () => {
  const page = await phoneOf('tianjing', '到货验收')
  await button(page, /新增验收记录/).click()
  await button(page, /^进货厂家 /).click()
  await button(page, '东山电瓷有限公司').click()
  await button(page, /^物资名称 /).click()
  await tapInsulator(page)
  const typed = {
    质量标准代号: 'GB 1',
    来货单位经办人: '钱进',
    交货量: '88',
    抽签数: '8',
    合格数: '8',
    检验项目: '合格',
  }
  for (const [name, text] of Object.entries(typed)) await field(page, name).fill(text)
  await button(page, /^检验时间 /).click()
  await button(page, /^确[定认]$/).click()
  await button(page, '保存').click()
  await shown(page, '添加到货验收记录记录成功').waitFor()
  await button(page, '确定').click()
  await shown(page, /交货 88/).click()
  await page.getByRole('button', { name: '手写签名' }).first().click()
  await signOnPad(page)
  await page.getByAltText('检验员签名').waitFor()

  const head = await phoneOf('sunhao', '到货验收')
  await shown(head, /交货 88/).click()
  await button(head, '手写签名').click()
  await signOnPad(head)
  await head.getByAltText('物资部门主管签名').waitFor()
  await button(head, '返回').click()
  await head.getByRole('tab', { name: '已验收' }).click()
  await shown(head, /交货 88/).waitFor()
})
