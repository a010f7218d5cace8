import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { recordSheets } from '../../../demo/uavorders/sheets'
import { tickets } from '../../../demo/uavorders/tickets'
import { demoWorld, fromMenu, login, openPhone, screenOf, shutter, signOnPad, tap } from '../../../test/e2e/browser'

async function opens(person: string, entry: string) {
  const page = await openPhone()
  await login(page, person)
  await fromMenu(page, entry)
  return page
}

test('a leader signs a work ticket with two of his crew; it waits for the next role; the pilot files the record sheet', async () => {
  const ticket = tickets(demoWorld()).find(({ id }) => id === 'ticket-1-sign')!
  const rowOn = (page: Page) => screenOf(page, 'allWorkTicketList').locator('.row', { hasText: ticket.ticketCode })
  const leader = await opens('xuming', '待我审核')
  await rowOn(leader).click()
  await leader.getByText('轮到您：负责人签名').waitFor()
  for (const member of ['成员1', '成员2']) {
    await tap(leader, /添加成员签名/)
    await signOnPad(leader)
    await leader.getByAltText(member).waitFor()
  }
  // clearing the pad takes his own signature back, and none of the crew's
  await tap(leader, '手写签名')
  await signOnPad(leader)
  await tap(leader, '重签')
  await tap(leader, '清空')
  await screenOf(leader, 'ticketSign').getByLabel('返回').click()
  await tap(leader, '提交签名')
  await tap(leader, '是')
  await signOnPad(leader)
  const picture = await leader.getByAltText('本人签名').getAttribute('src')
  expect((await leader.request.get(picture!)).headers()['content-type']).toBe('image/png')
  await tap(leader, '提交签名')
  await screenOf(leader, 'ticketDetail').waitFor({ state: 'detached' })
  await rowOn(leader).waitFor({ state: 'detached' })
  expect(ticket.crew).toHaveLength(2)

  const director = await opens('liuyang', '待我审核')
  await rowOn(director).click()
  await director.getByText('轮到您：主任审核').waitFor()
  expect(await director.locator('.paper-steps .done').innerText()).toContain('徐明')

  const pilot = await opens('chenfei', '飞行记录单')
  await tap(pilot, '新增记录单')
  const form = screenOf(pilot, 'recordSheetForm')
  await form.getByText('任务单', { exact: true }).click()
  await tap(pilot, /RW-\d+-001/)
  await tap(pilot, /500kV泰泉I线\s*第1至30基/)
  await tap(pilot, '002')
  await tap(pilot, '001')
  await tap(pilot, '确定(2)')
  await form.getByText('天气').click()
  await tap(pilot, '多云')
  await tap(pilot, /添加照片/)
  await tap(pilot, '相机')
  await shutter(pilot).click()
  await form.locator('.photos img').waitFor()
  await tap(pilot, '手写签名')
  await signOnPad(pilot)
  await tap(pilot, '保存')
  await screenOf(pilot, 'recordSheetList')
    .locator('.row', { hasText: /JL\d{4}002/ })
    .waitFor()
  expect(recordSheets(demoWorld())[0]).toMatchObject({
    planJobId: 'ticket-3-audit0',
    checkTowers: 'l-tq-002,l-tq-001',
    lineName: '已选择2个杆塔',
    weatherInfo: '多云',
    arrRecordPics: expect.stringContaining('/recordsheet/'),
    'uavRecordIssue.picPath': expect.stringContaining('.png'),
  })
})
