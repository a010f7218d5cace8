import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { documents } from '../../../demo/documents/documents'
import { demoWorld, fromMenu, login, openPhone, screenOf, tap, told } from '../../../test/e2e/browser'

const rowWith = (page: Page, state: string, text: string) =>
  screenOf(page, state).locator('.row', { hasText: text }).first()
/** Opens the menu of a row and takes an entry. */
async function choose(page: Page, state: string, text: string, entry: string) {
  await rowWith(page, state, text).click()
  await tap(page, entry)
}

test('a manager uploads a document, names it and gives it to the linemen; one of them finds, opens and marks it', async () => {
  const manager = await openPhone()
  await login(manager, 'sunhao')
  await fromMenu(manager, '资料管理')
  await tap(manager, '上传资料')
  const chooser = manager.waitForEvent('filechooser')
  await tap(manager, '选择手机中的文件')
  await (await chooser).setFiles({ name: 'scan.png', mimeType: 'image/png', buffer: await manager.screenshot() })
  await told(manager, '上传成功!')

  await choose(manager, 'dataCenterIndex', 'scan.png', '重命名')
  await manager.getByRole('alertdialog').locator('input').fill('冰区分布图.png')
  await tap(manager, '确定')
  await choose(manager, 'dataCenterIndex', '冰区分布图.png', '权限修改')
  await screenOf(manager, 'dataRole').getByRole('checkbox', { name: '巡视员' }).click()
  await tap(manager, '保存')
  await rowWith(manager, 'dataCenterIndex', '冰区分布图.png').waitFor()

  const lineman = await openPhone()
  await login(lineman, 'liwei')
  await fromMenu(lineman, '下载中心')
  await screenOf(lineman, 'dcDownLoadIndex').getByPlaceholder('在全部目录中查找文件').fill('冰区')
  const shown = lineman.context().waitForEvent('page')
  await choose(lineman, 'dcDownLoadIndex', '冰区分布图.png', '打开')
  await lineman.getByText(/^成功下载到:.*冰区分布图.png$/).waitFor()
  expect(await (await shown).evaluate('document.images[0].naturalWidth')).toBe(390)
  await rowWith(lineman, 'dcDownLoadIndex', '冰区分布图.png').getByRole('button', { name: '收藏' }).click()
  await lineman.getByText('收藏成功').waitFor()
  expect(documents(demoWorld()).at(-1)).toMatchObject({ rids: '1', downloads: 1 })

  await lineman.evaluate(() => (window as any).goto('index'))
  await fromMenu(lineman, '我的收藏')
  await rowWith(lineman, 'dcShoucangIndex', '冰区分布图.png').waitFor()
})
