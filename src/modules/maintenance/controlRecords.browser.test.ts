/*
 * Walks two maintenance jobs through the user interface in a browser, finding things by the texts,
 * labels and placeholders that a user sees. The short helpers locate visible elements only, and
 * the longer ones build on them, up to a whole block of a form filled, photographed and signed.
 * Each test is one chain: a later step needs the records that the earlier steps left on the demo
 * server. Both tests also look into that server's world directly, to compare what was stored with
 * what the screen says.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { logs } from '../../../demo/maintenance/handover'
import { sheetOf } from '../../../demo/maintenance/sheets'
import { demoWorld, fromMenu, login, openPhone, screenOf, shutter, signOnPad } from '../../../test/e2e/browser'

/**
 * With `exact` the whole text has to match, so that 接地线 does not also find 接地线编号.
 */
const shown = (page: Page, text: string) => page.getByText(text, { exact: true }).filter({ visible: true })
/**
 * Playwright refuses to click where several elements match; of equal texts the last in the
 * document is taken.
 */
const tap = (page: Page, text: string) => shown(page, text).last().click()
const back = (page: Page) => page.getByLabel('返回').filter({ visible: true }).click()
const row = (page: Page, text: string) => page.locator('.row', { hasText: text }).filter({ visible: true })
/**
 * A part of the placeholder is enough as `hint`, and `fill` replaces what the field held.
 */
const type = (page: Page, hint: string, text: string) =>
  page.getByPlaceholder(hint).filter({ visible: true }).fill(text)
/**
 * Accepts the date that the picker opens with. The wait for its removal keeps the next call from
 * meeting the old sheet.
 */
async function confirmDate(page: Page, label: string) {
  await tap(page, label)
  await page.locator('.date-sheet .van-picker__confirm').click()
  await page.locator('.date-sheet').waitFor({ state: 'detached' })
}
/** Takes a photo for that part of a form, and waits until it is shown from the server. */
async function photograph(page: Page, part: string) {
  const section = page.locator(`[data-section="${part}"]`)
  await section.getByText('添加照片').click()
  await tap(page, '相机')
  await shutter(page).click()
  // Waits for a picture whose address begins with http; a local preview under `data:` or `blob:`
  // would not match.
  const address = await section.locator('img[src^=http]').getAttribute('src')
  expect((await page.request.get(address!)).ok()).toBe(true)
}
/**
 * `verb` picks the labels: 安装 leads to the field 请输入安装人 and the section 安装（检查）. The same steps
 * therefore serve the mounting and the removal.
 */
async function fillBlock(page: Page, verb: string) {
  await type(page, `请输入${verb}人`, '马林')
  await type(page, '汇报的时间', '电话汇报吴军')
  await confirmDate(page, '汇报时间')
  await photograph(page, `${verb}（检查）`)
  await tap(page, '手写签名')
  await signOnPad(page)
  // The button for signing again shows that the signature has been taken over; only then is the
  // form saved.
  await shown(page, '重签').waitFor()
  await tap(page, '保存')
  await screenOf(page, 'workJdxForm').waitFor({ state: 'detached' })
}
/** Answers the call for a signer, and signs; the screen may stay for the next. */
async function signAs(page: Page, call: string, answer: string) {
  await page.getByRole('alertdialog').filter({ hasText: call }).getByRole('button', { name: answer }).click()
  const pad = page.getByLabel('签名区域')
  // One stroke: the pointer goes down at the first point, is moved with the button held, and is
  // released at the second.
  await pad.hover({ position: { x: 60, y: 60 } })
  await page.mouse.down()
  await pad.hover({ position: { x: 200, y: 120 } })
  await page.mouse.up()
  await screenOf(page, 'workSign').getByRole('button', { name: '确定' }).click()
}

test('a group mounts a wire, records and signs an installation, and removes the wire; the work ends without a warning', async () => {
  const group = await openPhone()
  await login(group, 'zhouqiang')
  await fromMenu(group, '工作任务单')
  await row(group, 'RWD-102').getByText('开工').click()
  await tap(group, '接地线')
  await tap(group, '新增')
  await tap(group, '接地线编号')
  await tap(group, 'JDX-001')
  await shown(group, '手写签名').waitFor()
  await tap(group, '极相')
  await tap(group, 'B相')
  await fillBlock(group, '安装')
  await row(group, 'JDX-001').getByText('未拆除').waitFor()
  // The stored sheet must agree with the row that was just read on the screen as 未拆除.
  expect(sheetOf(demoWorld(), 'rwd-work')!.ischaichu).toBe(false)
  await back(group)

  await tap(group, '新增设施安装')
  for (const field of ['运行杆塔', '设施类别', '安装位置', '设施名称', '安装数量']) await type(group, field, '2')
  for (const label of ['安装时间', '检查时间']) await confirmDate(group, label)
  for (const part of ['安装前照片', '安装后照片']) await photograph(group, part)
  await tap(group, '保存')
  await shown(group, '设施安装成功').waitFor()
  await tap(group, '确定')
  await shown(group, '轮到您：负责人签名').waitFor()
  await tap(group, '负责人签名')
  await signAs(group, '当前签名人周强', '确定')
  await shown(group, '等待 马林 签名').waitFor()
  await tap(group, '小组成员签名')
  await tap(group, '马林')
  // The three sign one after another on the same screen, so the order of the names has to be the
  // order of the calls.
  for (const name of ['马林', '赵磊', '李伟']) await signAs(group, `由${name}本人签名？`, '是本人')
  await shown(group, '已完成').waitFor()
  await back(group)

  await tap(group, '接地线')
  await tap(group, 'JDX-001')
  await shown(group, '轮到您：拆除').waitFor()
  await fillBlock(group, '拆除')
  await row(group, 'JDX-001').getByText('已拆除').waitFor()

  const leader = await openPhone()
  // the sheet's three cards have a road of their own
  await leader.route('**/User/getGzrwdDetail*', async route => {
    // The demo server's own answer is fetched and passed on with three members overwritten;
    // everything else in it stays real.
    const answer = await (await route.fetch()).json()
    Object.assign(answer.t, { kzkIsYanShou: true, aqjdIsFinish: true, xlsbkIsFinish: true })
    await route.fulfill({ json: answer })
  })
  await login(leader, 'wujun')
  await fromMenu(leader, '工作任务单')
  await row(leader, 'RWD-102').locator('strong').click()
  await tap(leader, '申请完工')
  await confirmDate(leader, '完工时间')
  await tap(leader, '保存')
  await shown(leader, '保存成功!').waitFor()
})

test('a duty officer submits a hand-over log on a tablet; the next shift signs it on a phone', async () => {
  const tablet = await openPhone({ viewport: { width: 800, height: 1200 } })
  await login(tablet, 'sunhao')
  await fromMenu(tablet, '交接班日志')
  await tap(tablet, '新增')
  await tablet.locator('[data-section=当日临时工作]').getByText('添加临时工作').click()
  await tablet.getByRole('button', { name: '配合通信光缆割接' }).click()
  await tablet.getByRole('button', { name: /^确定/ }).click()
  // What the switch does is checked on the phone below, where this work has to stand under 次日临时工作.
  await tablet.locator('[data-section=当日临时工作]').getByRole('switch').click()
  await tap(tablet, '提交')
  await screenOf(tablet, 'jjbPlanLogAdd').waitFor({ state: 'detached' })
  // The new log is expected at the front. It is read only after the form has closed, when the
  // submission is through.
  const [log] = logs(demoWorld())
  await row(tablet, '今天 交接班日志').getByText('已提交').waitFor()

  const phone = await openPhone()
  await login(phone, 'hejing')
  await tap(phone, '审批')
  await row(phone, String(log.dutyDate)).click()
  await phone.locator('[data-section=次日临时工作]').getByText('配合通信光缆割接').waitFor()
  await signOnPad(phone, '提交签名')
  await shown(phone, '交接班已完成').waitFor()
  await row(phone, String(log.dutyDate)).waitFor({ state: 'detached' })
  // `log` is still the object taken before the signature, so this sees the signature only because
  // the demo server changes its logs in place.
  expect(log.signList).toMatchObject([{ name: '何静' }])
})
