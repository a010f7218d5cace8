import type { Page } from 'playwright-core'
import { test } from 'vitest'
import { labelText } from '../../../demo/materials/stock'
import { fromMenu, phoneOf, showCode, signOnPad, tap, told } from '../../../test/e2e/browser'

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).filter({ visible: true })
async function signAndSubmit(page: Page, submit: string) {
  await tap(page, '手写签名')
  await signOnPad(page)
  await tap(page, submit)
  await told(page, '保存成功！')
}
async function approve(who: string, entry: string, paper: RegExp, above?: string) {
  const page = await phoneOf(who, entry)
  await button(page, paper).click()
  await tap(page, '同意')
  if (above) {
    await page.getByLabel('上级审批人').click()
    await tap(page, above)
    await button(page, /^确定/).click()
  }
  await page.getByLabel('审批备注').fill('同意')
  await signAndSubmit(page, '提交审批')
}

test('an inspection is applied for, passed to a higher approver, issued, and offered for its inbound', async () => {
  const zhouqiang = await phoneOf('zhouqiang', '检测管理')
  await tap(zhouqiang, '检测申请')
  await tap(zhouqiang, '扫描物资')
  await showCode(zhouqiang, labelText(32))
  await zhouqiang.getByText('1. 验电器').waitFor()
  await zhouqiang.getByLabel('申请备注').fill('到期试验')
  await signAndSubmit(zhouqiang, '提交申请')

  await approve('sunhao', '检测审核', /到期试验/, '刘洋')
  await approve('liuyang', '检测审核', /到期试验/)

  const store = await phoneOf('tianjing', '检测出库')
  await tap(store, '出库')
  await tap(store, '确定')
  await told(store, '出库成功！')
  await store.reload()
  await fromMenu(store, '检测审核')
  await button(store, /到期试验/).waitFor()
  await store.getByText('全选').click()
  await button(store, /检测入库/).click()
  await store.locator('[data-screen=wuziruku]').waitFor()
})

test('a repair is approved and registered, and then waits for the store', async () => {
  await approve('sunhao', '旧版维修审核', /伸缩杆卡涩/)
  const zhouqiang = await phoneOf('zhouqiang', '维修记录')
  await zhouqiang.locator('.row').getByRole('button', { name: '登记', exact: true }).click()
  await zhouqiang.getByLabel('维修内容').fill('更换伸缩杆')
  await tap(zhouqiang, '保存')
  await told(zhouqiang, '保存成功！')

  const store = await phoneOf('tianjing', '维修入库')
  await store.getByText('维修内容：更换伸缩杆').waitFor()
  await tap(store, '入库')
  await store.locator('[data-screen=wuziruku]').getByText('BM2026030100033').waitFor()
})
