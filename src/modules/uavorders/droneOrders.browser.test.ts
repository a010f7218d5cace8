import type { Locator, Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'
import { orderOf } from '../../../demo/uavorders/orders'
import { demoWorld, fromMenu, login, openPhone, screenOf, tap, told } from '../../../test/e2e/browser'

async function phoneOf(name: string, city?: string) {
  const page = await openPhone()
  await login(page, name, city)
  return page
}
async function confirmDate(page: Page) {
  await page.locator('.date-sheet .van-picker__confirm').click()
  await page.locator('.date-sheet').waitFor({ state: 'detached' })
}
/** How far down the drawing on a pad reaches, in pixels. */
const lowestInk = (pad: Locator) =>
  pad.evaluate(canvas => {
    const { width, height } = canvas as HTMLCanvasElement
    const { data } = (canvas as HTMLCanvasElement).getContext('2d')!.getImageData(0, 0, width, height)
    let last = data.length - 4
    while (last > 0 && data[last] > 100) last -= 4
    return Math.floor(last / 4 / width)
  })
/** Opens the row with that text in the to-do hub, and passes it. */
async function pass(page: Page, hub: string, text: string, category?: string) {
  if (category) {
    await tap(page, /^类别/)
    await tap(page, category)
  }
  const row = screenOf(page, hub).locator('.row', { hasText: text })
  await row.click()
  await page.getByText(/^轮到您/).waitFor()
  await tap(page, '通过')
  await tap(page, '提交')
  await told(page, '审核成功')
  await row.waitFor({ state: 'detached' })
}

test('a leader makes an order; it is reviewed and permitted from the hub; he ends it with his signature', async () => {
  const leader = await phoneOf('xuming')
  await fromMenu(leader, '作业任务单')
  await tap(leader, '新建任务单')
  const form = screenOf(leader, 'gzrwdAdd')
  for (const label of ['开始时间', '结束时间']) {
    await form.getByText(label).click()
    await confirmDate(leader)
  }
  for (const [label, choice, several] of [
    ['运维单位', '泉城供电公司'],
    ['工作负责人', '徐明'],
    ['工作班组', '无人机班'],
    ['作业性质', '通道巡视'],
    ['工作班成员', '陈飞', 'several'],
    ['无人机型号', '云雀M4', 'several'],
    ['工作范围', '110kV东山线'],
  ]) {
    await form.getByText(label).click()
    const offered = leader.locator('button:visible', { hasText: choice })
    await offered.click()
    if (several) await tap(leader, /^确定/)
    await offered.waitFor({ state: 'hidden' })
  }
  for (const label of ['工作任务', '安全措施', '安全策略', '其他安全']) {
    await form.getByPlaceholder(`请输入${label}`).fill(`雪后${label}`)
  }
  await tap(leader, '提交')
  await tap(leader, '确定')
  const row = screenOf(leader, 'gzrwdlistDangerRecord').locator('.row', { hasText: '雪后工作任务' })
  await row.waitFor()

  for (const name of ['sunhao', 'liuyang']) {
    const page = await phoneOf(name)
    await page.getByText('审批', { exact: true }).click()
    await pass(page, 'dshwjlistDangerRecord', '雪后工作任务')
    await page.close()
  }

  await leader.getByRole('tab', { name: '待终结' }).click()
  await row.click()
  await leader.getByText('轮到您：终结').waitFor()
  await tap(leader, '终结')
  const pad = leader.getByLabel('签名区域')
  const size = { width: 390, height: 1200 }
  await leader.setViewportSize(size)
  const { x, y, height } = (await pad.boundingBox())!
  await leader.mouse.move(x + 30, y + 30)
  await leader.mouse.down()
  await leader.mouse.move(x + 200, y + height - 10, { steps: 20 })
  await leader.mouse.up()
  // a keyboard that comes and goes leaves the signature as large as it was
  await vi.waitFor(async () => expect(await lowestInk(pad)).toBeGreaterThan(height * 0.8))
  const signed = await lowestInk(pad)
  await leader.setViewportSize({ ...size, height: 400 })
  await vi.waitFor(async () => expect(await lowestInk(pad)).toBeLessThan(signed - 20))
  await leader.setViewportSize(size)
  await vi.waitFor(async () => expect(Math.abs((await lowestInk(pad)) - signed)).toBeLessThan(4))
  await tap(leader, '提交')
  await screenOf(leader, 'gzrwdDetail').waitFor({ state: 'detached' })
  await leader.getByRole('tab', { name: '已终结' }).click()
  await row.filter({ hasText: '已终结' }).click()
  const picture = await screenOf(leader, 'gzrwdDetail').getByAltText('签名').getAttribute('src')
  expect((await leader.request.get(picture!)).ok()).toBe(true)
})

test('a provincial leader asks for a delay; the reviewer decides it; a second change is refused', async () => {
  const order = orderOf(demoWorld(), true, 'cloud-order-4')!
  const leader = await phoneOf('gaolin')
  await fromMenu(leader, '省级任务单')
  const row = screenOf(leader, 'provinceGzrwdlistDangerRecord').locator('.row', { hasText: order.lineName })
  await leader.getByRole('tab', { name: '待终结' }).click()
  await row.filter({ hasText: '待终结' }).click()
  await tap(leader, '变更')
  await tap(leader, '延期变更')
  await leader.getByText('延期至').click()
  const years = leader.locator('.date-sheet .van-picker-column').first()
  await years.locator('.van-picker-column__item--selected + li').click()
  await confirmDate(leader)
  await tap(leader, '提交')
  await tap(leader, '确定')
  await leader.getByRole('tab', { name: '变更中' }).click()
  await row.filter({ hasText: '变更中' }).waitFor()
  // the picker opens on the planned end
  const [year, ...day] = order.planEndDate!.split('-')
  expect(order.change?.planEndDate).toBe([Number(year) + 1, ...day].join('-'))

  const reviewer = await phoneOf('liuyang', '岱东省电力公司')
  // from his next start on a manager's home is his board
  await reviewer.reload()
  const board = screenOf(reviewer, 'indexForDishi')
  await board.getByText('我的', { exact: true }).click()
  await reviewer.getByText('我的待办').click()
  await pass(reviewer, 'backLog', order.lineName!, '工作任务单变更审核')
  await screenOf(reviewer, 'backLog').locator('.screen-back').click()
  await board.waitFor()

  await leader.getByRole('tab', { name: '待终结' }).click()
  await row.filter({ hasText: '待终结' }).click()
  await tap(leader, '变更')
  await leader.getByText('工单仅允许变更一次！').first().waitFor()
})
