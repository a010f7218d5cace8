/*
 * Plays whole measuring jobs in real browser pages against the demo world: a bolt check that
 * fails, is reviewed and passes on the second try, sub-spans judged during typing, and
 * measurements kept without signal until they are uploaded. Several users each have a page of
 * their own, so what one submits is looked for on another's screen. The steps build on each other,
 * and the waits between them keep a tap from reaching a screen that is about to close.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { ysDefects } from '../../../demo/acceptance/defects'
import { downloadAll } from '../../../test/browserDownloads'
import { openState } from '../../../test/browserPhone'
import { choose, demoWorld, login, openPhone, phoneOf, tap, told } from '../../../test/e2e/browser'

const line = '110kV东山线'
/**
 * Screens below the top one stay in the document, so the last one is the one the user sees.
 */
const front = (page: Page) => page.locator('[data-screen]').last()
const row = (page: Page, text: string | RegExp) => front(page).locator('.row').filter({ hasText: text })
/** A colleague who accepts no lines himself looks at the measurements. */
async function colleagueAt(state: string) {
  const page = await openPhone()
  await login(page, 'wangfang')
  await openState(page, state)
  return page
}
async function lengths(page: Page, ...metres: string[]) {
  // Labels count from 1 and the entries from 0. The text is typed key by key, as a user would, and
  // not set at once.
  for (const [at, text] of metres.entries()) await page.getByLabel(`次档距${at + 1}`).pressSequentially(text)
}

test("a task's tower fails its bolts, which raises a defect; after its review it is measured again and passes", async () => {
  const yangfan = await openPhone()
  await login(yangfan, 'yangfan')
  await yangfan.getByRole('button', { name: /今日验收任务/ }).click()
  await front(yangfan).getByText(`${line} 007`).click()
  await tap(yangfan, '测量')
  await tap(yangfan, '螺栓紧固率')
  // Just under the limit: 96.99 fails here, and 97 passes at the recheck below.
  await yangfan.getByRole('textbox', { name: '螺栓紧固率' }).pressSequentially('96.99')
  await yangfan.getByText('测量结果：不合格').waitFor()
  await tap(yangfan, '提交')
  await yangfan.getByText('测量记录为不合格，是否生成缺陷记录？').waitFor()
  await tap(yangfan, '确定')
  // Until the form is gone from the document it would still be the front screen, and the rows of
  // the list below would not be found.
  await yangfan.locator('[data-screen=addBoltRate]').waitFor({ state: 'detached' })

  const defect = '螺栓紧固率不合格'
  const sunhao = await phoneOf('sunhao', '验收缺陷审核')
  await front(sunhao).getByText(defect).click()
  await choose(sunhao, '部件类型', '杆塔')
  await choose(sunhao, '部件种类', '横担')
  await sunhao.getByLabel('缺陷标准描述').fill(`${line}007${defect}`)
  for (const answer of ['是', '缺陷', '通过']) await tap(sunhao, answer)
  await tap(sunhao, '提交审核')
  await told(sunhao, '审核成功!')

  await row(yangfan, `${line} 007`).getByRole('button', { name: '查看缺陷' }).click()
  await front(yangfan).getByText(defect).click()
  await tap(yangfan, '复检')
  await tap(yangfan, '重新测量')
  await yangfan.getByText('螺栓紧固率复检').waitFor()
  await yangfan.getByRole('textbox', { name: '螺栓紧固率' }).pressSequentially('97')
  await tap(yangfan, '提交')
  await yangfan.getByText('测量记录为合格，确定提交吗？').waitFor()
  await tap(yangfan, '确定')
  await yangfan.locator('[data-screen=editBoltRate]').waitFor({ state: 'detached' })

  await row(yangfan, defect).getByRole('button', { name: '详情' }).click()
  // Both measurements must still be there: the recheck is kept beside the first record and does
  // not replace it. 返回 leads back to the detail, where the next section is opened.
  for (const [section, rate, verdict] of [
    ['测量记录', '96.99 %', '不合格'],
    ['复检测量记录', '97 %', '合格'],
  ]) {
    const records = yangfan.locator(`[data-screen=lineYsDetail] [data-section=${section}]`)
    await records.getByText('展开').click()
    await records.getByText('螺栓紧固率').click()
    await yangfan.getByText(`测量结果：${verdict}`).waitFor()
    expect(await yangfan.getByRole('textbox', { name: '螺栓紧固率' }).inputValue()).toBe(rate)
    await tap(yangfan, '返回')
  }
  // One defect in all: the passed recheck has not raised a second.
  expect(ysDefects(demoWorld()).filter(one => one.guage === '8')).toHaveLength(1)
})

test('sub-spans are judged while they are typed; a colleague opens them, and cannot change those of yesterday', async () => {
  const yangfan = await phoneOf('yangfan', '次档距')
  await tap(yangfan, '新增')
  await choose(yangfan, '线路名称', line)
  await choose(yangfan, '档号', '005 -- 006')
  // Three lengths are not enough for a verdict, so the result still reads 自动计算; the fourth one
  // brings it.
  await lengths(yangfan, '73.5', '109.5', '114')
  await yangfan.getByText('测量结果：自动计算').waitFor()
  await yangfan.getByLabel('次档距4').fill('73')
  await yangfan.getByText('测量结果：不合格').waitFor()
  // Only the third length changes, from 114 to 110.2. It now lies 0.7 from the second instead of
  // 4.5, and the verdict turns without a submit.
  await yangfan.getByLabel('次档距3').fill('110.2')
  await yangfan.getByText('测量结果：合格').waitFor()
  await tap(yangfan, '提交')
  await tap(yangfan, '确定')
  await row(yangfan, '005 -- 006').waitFor()

  const wangfang = await colleagueAt('timeSpan')
  await row(wangfang, /005 -- 006.*杨帆/).click()
  // Polled, because the field may be on the page before the record's value has arrived in it.
  await expect.poll(() => wangfang.getByLabel('次档距3').inputValue()).toBe('110.2')
  await tap(wangfang, '返回')
  await row(wangfang, '001 -- 002').click()
  await tap(wangfang, '提交')
  // Playwright refuses to wait on a locator that matches several elements, and this text may be
  // shown more than once.
  await wangfang.getByText('测量记录超过24时，不允许修改！').first().waitFor()
})

test('a slant and sub-spans measured without signal outlast a restart, go up, and raise a defect', async () => {
  const page = await openPhone()
  await login(page, 'yangfan')
  // Has to come before the connection is cut: the lines and towers chosen later are then read from
  // the device.
  await downloadAll(page)
  // Reloads the page, so that only what was stored on the device survives, and goes to the records
  // of one kind of measurement. It waits for a screen first, because `goto` is called as a global
  // of the running app.
  async function restartAt(entry: string) {
    await page.reload()
    await page.locator('[data-screen]').first().waitFor()
    await page.evaluate(`goto('offlineIndex')`)
    await page.locator('[data-screen=offlineIndex]').getByText('记录', { exact: true }).click()
    await front(page).getByText(entry).click()
  }
  // Cuts the requests to the server's path alone, so that the reloads can still fetch the page
  // itself.
  await page.context().route(/\/qav\//, route => route.abort('internetdisconnected'))

  await restartAt('杆塔倾斜测量')
  await tap(page, '新增')
  await choose(page, '线路名称', line)
  await choose(page, '杆塔编号', '003')
  await choose(page, '左右方向', '左')
  await page.getByLabel('正面偏移量').fill('120')
  // Restarts in the middle of the form, without a submit. The line, the tower, the direction and
  // the 120 are not entered again below, so they have to come back from the unsubmitted content.
  await restartAt('杆塔倾斜测量')
  await tap(page, '新增')
  await page.getByText('未提交的内容').waitFor()
  await choose(page, '大小方向', '大')
  await page.getByLabel('侧面偏移量').fill('90')
  await choose(page, '是否内倾', '否')
  await tap(page, '提交')
  await page.getByText('测量结果为不合格确定提交吗?').waitFor()
  await tap(page, '确定')
  await row(page, `${line} 003`).waitFor()

  await restartAt('次档距测量')
  await tap(page, '新增')
  await choose(page, '线路名称', line)
  await choose(page, '档号', '007 -- 008')
  await lengths(page, '88', '131.7', '131', '87.5')
  await tap(page, '提交')
  await tap(page, '确定')
  await row(page, '007 -- 008').waitFor()

  // Begins with a restart, which proves that the records outlast it and also clears the messages
  // of the upload before. The question tells whether failed measurements are among the chosen
  // ones.
  async function upload(entry: string, text: string, question: RegExp) {
    await restartAt(entry)
    await row(page, text).waitFor()
    await page.getByRole('checkbox', { name: '全选' }).click()
    await tap(page, '上传')
    await page.getByText(question).waitFor()
    await tap(page, '确定')
  }
  // This attempt fails for want of a connection. The record must stay on the device, since the
  // next upload looks for the same row.
  await upload('杆塔倾斜测量', '003', /^包含不合格数据/)
  await page.getByText('网络异常，请稍后尝试重新上传').waitFor()
  await page.context().unrouteAll()
  await upload('杆塔倾斜测量', '003', /^包含不合格数据/)
  await page.getByText('本机没有待上传的测量记录').waitFor()
  // The sub-spans have passed, so the question is the plain one, without the warning about failed
  // data.
  await upload('次档距测量', '007 -- 008', /^确定进行上传吗/)
  await page.getByText('本机没有待上传的测量记录').waitFor()

  const wangfang = await colleagueAt('towerSlant')
  // The slant, the verdict and the name of the one who measured must stand in one row, in this
  // order.
  await row(wangfang, /003不合格.*3\.2‰.*杨帆/).waitFor()
  // The list must match in length too: the upload that failed and the one that succeeded have left
  // one defect between them.
  expect(ysDefects(demoWorld()).filter(one => one.guage === '2')).toMatchObject([{ towerNo: '003' }])
})
