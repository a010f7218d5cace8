import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { code, labelText, spaceByCode, stock, unitByCode } from '../../../demo/materials/stock'
import { demoUrl, demoWorld, field, fromMenu, phoneOf, screenOf, showCode, tap } from '../../../test/e2e/browser'

async function scan(screen: Locator, button: string | RegExp, serial: number) {
  await tap(screen, button)
  await showCode(screen.page(), labelText(serial))
}
const answer = (page: Page, words: string, button = '确定') =>
  tap(page.getByRole('alertdialog').filter({ hasText: words }), button)
async function issue(page: Page, state: string, serial: number, count?: string) {
  const screen = screenOf(page, state)
  await scan(screen, /扫描/, serial)
  if (count) await field(screen, '出库数量').locator('input').fill(count)
  await tap(screen, '确认出库')
  await answer(page, '出库确认')
  await answer(page, '物资已完成出库')
  await screen.waitFor({ state: 'detached' })
}

test("the storekeeper registers a cargo space and binds a label, which a colleague's scan recognises", async () => {
  const page = await phoneOf('tianjing', '新增货位')
  const form = screenOf(page, 'cargoSpace')
  await scan(form, '扫码', 7)
  await form.getByText(code(7).name).waitFor()
  for (const [label, name] of [
    ['库区', '备品备件库'],
    ['货架', 'B货架'],
  ]) {
    await field(form, label).click()
    await page.getByText(name, { exact: true }).click()
  }
  for (const [label, text] of [
    ['货位名称', 'B-1-1'],
    ['行号', '1'],
    ['列号', '1'],
  ])
    await form.getByPlaceholder(`请输入${label}`).fill(text)
  await tap(form, '保存')
  await answer(page, '是否继续添加?', '取消')
  expect(spaceByCode(demoWorld(), code(7).id)).toMatchObject({ msId: 'shelf-2', csName: 'B-1-1' })

  await fromMenu(page, '编码绑定')
  await scan(screenOf(page, 'scanList'), '扫码绑定', 41)
  const bind = screenOf(page, 'scanBind')
  await field(bind, '物资类型').locator('input').click()
  // the keyboard is still composing a word
  const keyboard = await page.context().newCDPSession(page)
  await keyboard.send('Input.imeSetComposition', { text: 'jinju', selectionStart: 5, selectionEnd: 5 })
  await bind.getByRole('option', { name: '金具' }).click()
  await field(bind, '物资名称').locator('input').fill('防振')
  await bind.getByRole('option', { name: '防振锤' }).click()
  await field(bind, '生产日期').click()
  await page.locator('.van-picker__confirm').click()
  await tap(bind, '保存')
  await answer(page, '保存完成')
  await screenOf(page, 'scanList').getByText(code(41).name).waitFor()
  expect(unitByCode(demoWorld(), code(41).id)?.materialId).toBe('wz-damper')

  const colleague = await phoneOf('zhaolei', '扫码识别')
  await scan(screenOf(colleague, 'scanInfo'), '扫码', 41)
  await screenOf(colleague, 'materialInfo').getByText('未入库').waitFor()
})

test('an application is issued by item, cargo space and sub-material, and waits for its applicant', async () => {
  const page = await phoneOf('tianjing', '出库管理')
  const list = screenOf(page, 'ckgllb')
  await list.getByText('泉东线消缺').click()
  const line = (name: string) => screenOf(page, 'cksqdmx').locator('.row', { hasText: name })
  await tap(line('悬垂线夹'), '扫码出库')
  await issue(page, 'materialCk', 11)
  await tap(line('防振锤'), '货位出库')
  await issue(page, 'cargoCk', 2, '2')
  await tap(line('防盗螺栓'), '子物资出库')
  await issue(page, 'subCk', 21)
  await line('防盗螺栓').getByText('已出库', { exact: true }).waitFor()
  await tap(screenOf(page, 'cksqdmx'), '返回')
  await list.getByText('泉东线消缺').waitFor({ state: 'detached' })
  await list.getByRole('tab', { name: '已出库' }).click()
  await list.getByText('泉东线消缺').waitFor()
  expect(stock(demoWorld()).requisitions.find(one => one.rootName === '泉东线消缺')?.signStatus).toBe('02')
})

test('a worker takes an item by the green channel and applies for it afterwards', async () => {
  const page = await phoneOf('zhouqiang', '绿色通道')
  const list = screenOf(page, 'quickCkList')
  await tap(list, '快速出库')
  await issue(page, 'quickCk', 32)
  await list.getByText('验电器').waitFor()
  await tap(list, '生成申请单')
  await answer(page, '申请单确认')
  await answer(page, '申请单已生成')
  await list.getByText('先点快速出库').waitFor()

  const keeper = await phoneOf('tianjing', '扫码识别')
  await scan(screenOf(keeper, 'scanInfo'), '扫码', 32)
  await screenOf(keeper, 'materialInfo').getByText('已出库').waitFor()
  expect(await (await fetch(`${demoUrl()}/codes`)).text()).toContain(`周强持有<br>${code(32).name}`)
})
