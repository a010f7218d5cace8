import { expect, test } from 'vitest'
import { measured } from '../../../demo/acceptance/measurements'
import { downloadAll } from '../../../test/browserDownloads'
import { openState } from '../../../test/browserPhone'
import { demoWorld, login, openPhone } from '../../../test/e2e/browser'

test('a crossing is measured without signal, outlasts two restarts, and reaches the server with its readings', async () => {
  const page = await openPhone()
  const tap = (name: string) => page.getByRole('button', { name, exact: true }).click()
  const form = page.locator('[data-screen=offline_addJcky]')
  const field = (label: string) => form.locator('.van-field', { hasText: label }).locator('input, textarea')
  async function choose(label: string, choice: string) {
    await form.locator('.van-field', { hasText: label }).click()
    await tap(choice)
  }
  async function restartAtList() {
    await page.reload()
    await page.locator('[data-screen]').first().waitFor()
    await openState(page, 'offline_jckyList')
  }
  await login(page, 'liwei')
  await downloadAll(page)
  await page.context().route(/\/qav\//, route => route.abort('internetdisconnected'))

  await openState(page, 'offline_jckyList')
  await tap('新增')
  await form.getByRole('tab', { name: '测距仪' }).click()
  await choose('电压等级', '110kV')
  await choose('线路名称', '110kV东山线')
  await choose('杆塔编号', '009')
  await choose('跨越物类型', '公路')
  await choose('跨越物等级', '高速公路')
  await field('跨越物名称').fill('济青高速')
  await choose('跨越方式', '上跨')
  await choose('跨越状态', '正常')
  await field('导线对地最近距离').fill('9.4')
  await form.getByText('测量结果：合格').waitFor()
  await field('被跨物高度').fill('2.5')
  await form.getByText('测量结果：不合格').waitFor()

  await restartAtList()
  await tap('新增')
  await form.getByText('测量结果：不合格').waitFor()
  await tap('提交')
  await tap('确定')
  const row = page.getByText('公路 高速公路 济青高速')
  await row.waitFor()

  await restartAtList()
  await row.waitFor()
  await page.context().unrouteAll()
  await page.getByText('全选').click()
  await page.getByRole('button', { name: /^上传/ }).click()
  await tap('确定')
  await page.getByText('本机没有待上传的测量记录').waitFor()
  expect(measured(demoWorld(), '9').filter(one => one.record.kywName === '济青高速')).toMatchObject([
    { failed: true, record: { towerNo: '009', jckyRecord: { jkjj: '6.9' } } },
  ])
  await openState(page, 'detectionJcky')
  await page.getByText('测距仪 净空 6.9 m').waitFor()
})
