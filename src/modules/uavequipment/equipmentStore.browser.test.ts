import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { areaByCode, code, codeText, deviceByCode, equipment } from '../../../demo/equipment/stock'
import { demoWorld, field, fromMenu, login, openPhone, screenOf, showCode, tap, told } from '../../../test/e2e/browser'

async function scan(screen: Locator, serial: number) {
  await tap(screen, '扫码')
  await showCode(screen.page(), codeText(serial))
}
/** It has opened again by itself, for the next code. */
async function closeScanner(page: Page) {
  await page.getByText('扫一扫', { exact: true }).waitFor()
  await tap(page, '返回')
}
async function pickInTree(page: Page, ...names: string[]) {
  for (const name of names) await page.locator('.row-sheet').getByText(name, { exact: true }).click()
}
const [label, drone] = [7, 8]

test('the keeper codes a new location, binds a drone and stores it there', async () => {
  const page = await openPhone()
  await login(page, 'tianjing')
  await fromMenu(page, '装备货位')
  await tap(screenOf(page, 'uavMaterialArea'), '新增货位')
  const area = screenOf(page, 'addNewArea')
  await scan(area, label)
  await area.getByText(code(label).number).waitFor()
  await field(area, '货架').click()
  await pickInTree(page, '无人机库房', 'A2 货架')
  for (const [name, text] of [
    ['货位名称', '右侧专柜'],
    ['列', '5'],
    ['行', '2'],
  ])
    await area.getByPlaceholder(`请输入${name}`).fill(text)
  await tap(area, '保存')
  await told(page, '保存成功！')
  await screenOf(page, 'uavMaterialArea').waitFor({ state: 'detached' })
  expect(areaByCode(demoWorld(), code(label).id)).toMatchObject({ shelfId: 'es-2', areaName: '右侧专柜' })

  await tap(screenOf(page, 'indexForMore'), '装备编码')
  const binding = screenOf(page, 'uavScanBind')
  await scan(binding, drone)
  await field(binding, '设备型号').click()
  await pickInTree(page, '无人机', '多旋翼无人机', 'FX-300 四旋翼')
  await field(binding, '生产厂家').waitFor()
  await tap(binding, '保存')
  await tap(binding, '登记保险')
  const insurance = screenOf(page, 'materialInsurance')
  await field(insurance, '保险类型').click()
  await page.getByText('综合险').click()
  await tap(insurance, '保存')
  await insurance.waitFor({ state: 'detached' })

  await fromMenu(page, '装备入库')
  await tap(screenOf(page, 'rkManage'), '设备入库')
  const storing = screenOf(page, 'shebruku')
  await scan(storing, drone)
  await closeScanner(page)
  await tap(storing, '一键选中')
  await scan(storing, label)
  await closeScanner(page)
  await storing.getByText('都已放入货位').waitFor()
  await tap(storing, '保存')
  await storing.waitFor({ state: 'detached' })
  await screenOf(page, 'rkManage').locator('.row', { hasText: '设备入库' }).first().click()
  await screenOf(page, 'sbRkDetail').getByText('右侧专柜').waitFor()
  expect(deviceByCode(demoWorld(), code(drone).id)?.state).toBe('stored')
})

test('two consumables are stored in by count', async () => {
  const page = await openPhone()
  await login(page, 'tianjing')
  await fromMenu(page, '装备入库')
  await tap(screenOf(page, 'rkManage'), '耗材入库')
  const form = screenOf(page, 'hcRuku')
  await field(form, '仓库').click()
  await page.getByText('无人机库房', { exact: true }).last().click()
  await tap(form, /添加耗材/)
  await pickInTree(page, '备品备件', '桨叶与电机', 'JY-21 桨叶', 'DJ-35 电机')
  await tap(page.locator('.row-sheet'), /确定/)
  await form.getByRole('button', { name: '增加入库数量' }).first().click()
  await form.getByRole('textbox', { name: '入库数量' }).last().fill('5')
  await tap(form, '保存')
  await form.waitFor({ state: 'detached' })
  await screenOf(page, 'rkManage').locator('.row', { hasText: '耗材入库' }).first().click()
  await screenOf(page, 'hcRkDetail').getByText('5 件').waitFor()
  expect(['em-jy', 'em-dj'].map(id => equipment(demoWorld()).consumables.get(id))).toEqual([42, 11])
})
