import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { faultOrders } from '../../../demo/dayplanpatrol/faults'
import { loginDataCame } from '../../../test/browserDownloads'
import { openState } from '../../../test/browserPhone'
import { demoWorld, login, openPhone, screenOf, shutter, tap, told } from '../../../test/e2e/browser'

const rowOf = (list: Locator, patrolNo: string) => list.locator('.row').filter({ hasText: patrolNo })
async function restart(page: Page) {
  await page.reload()
  await page.locator('[data-screen]').first().waitFor()
}

async function record(page: Page, form: Locator, towers: string[]) {
  await form.getByText('请选择', { exact: true }).click()
  for (const tower of towers) await tap(page.getByRole('dialog'), tower)
  await tap(page, /^确定/)
  for (const name of ['巡视图片一', '巡视图片二']) {
    await tap(form, /拍照/)
    await shutter(page).click()
    await form.getByText(name).waitFor()
  }
  await form.getByPlaceholder('请输入现场天气').fill('雷雨，3级风')
  await form.getByText('天气写明').waitFor()
  await form.getByPlaceholder('请输入排查情况').fill('B相绝缘子有放电痕迹')
}
async function showsPatrol(detail: Locator, sections: string) {
  await detail.getByText(sections).waitFor()
  await detail.getByText('B相绝缘子有放电痕迹').waitFor()
  const drawn = () => detail.locator('img').evaluateAll(all => all.map(one => !!(one as HTMLImageElement).naturalWidth))
  await expect.poll(drawn).toEqual([true, true])
}

test('a fault order is signed for, patrolled and closed, and its detail shows sections and photos', async () => {
  const page = await openPhone()
  await login(page, 'liwei')
  await openState(page, 'faultPatrolList')
  const list = screenOf(page, 'faultPatrolList')
  const row = rowOf(list, 'GZXS-0101')
  await tap(row, '签到')
  await tap(page, '确定')
  await row.getByText('已签到').waitFor()

  await tap(row, '巡视')
  await record(page, screenOf(page, 'faultPatrol'), ['003', '004', '005', '008'])
  await tap(page, '提交')
  await told(page, '保存成功!')
  await row.waitFor({ state: 'detached' })

  await list.getByRole('tab', { name: '已巡视' }).click()
  await tap(row, '消单')
  await tap(page, '确认')
  await row.getByText('已消单').click()
  await showsPatrol(screenOf(page, 'faultPatrolDetail'), '003-005,008')
})

test('without signal a patrol outlasts restarts, and reaches the server once', async () => {
  const page = await openPhone()
  await login(page, 'liwei')
  await loginDataCame(page)
  await openState(page, 'offLine')
  const orders = page.getByRole('region', { name: '故障巡视单' })
  await tap(orders, '下载')
  await orders.getByText('已完成').waitFor()
  await page.context().route(/\/qav\//, route => route.abort('internetdisconnected'))

  const row = rowOf(screenOf(page, 'faultPatrolList_offline'), 'GZXS-0102')
  const form = screenOf(page, 'faultPatrol_offline')
  await openState(page, 'faultPatrolList_offline')
  await tap(row, '签到')
  await tap(page, '确定')
  await row.getByText('已签到').waitFor()
  await tap(row, '巡视')
  await record(page, form, ['017', '018', '021'])

  await restart(page)
  await openState(page, 'faultPatrolList_offline')
  await tap(row, '巡视')
  await form.getByText('未提交的内容').waitFor()
  await tap(form, '提交')
  await page.getByRole('button', { name: '待上传记录(1)' }).waitFor()

  await page.context().unrouteAll()
  await restart(page)
  await openState(page, 'faultPatrolList_offline')
  await tap(page, '待上传记录(1)')
  const records = screenOf(page, 'faultPatrolRecord_offline')
  await records.getByText('GZXS-0102').click()
  await showsPatrol(screenOf(page, 'faultPatrolDetail_offline'), '017-018,021')
  await page.goBack()
  await records.getByText('全选').click()
  await tap(records, /上传/)
  await tap(page, '确定')
  await told(page, '上传成功')

  expect(faultOrders(demoWorld()).find(order => order.id === 'fp-2')).toMatchObject({
    status: '3',
    signTimeStr: expect.any(String),
    spotWeather: '雷雨，3级风',
    towers: 'l-tq-017_1,l-tq-018_1,l-tq-021_2',
    fList: [{ fileName: '巡视图片一' }, { fileName: '巡视图片二' }],
  })
})
