/*
 * Drives two phones, the work leader's and the group leader's, through one sheet, RWD-101, from
 * issue to the finished tab. Both work on the same sheet, and a signature on one phone brings up
 * the request that the other signs next, so the order of the calls is the order of the steps. The
 * helpers look for visible elements, because covered screens stay in the page.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { fromMenu, login, openPhone, shutter, signOnPad } from '../../../test/e2e/browser'

const shown = (page: Page, text: string) => page.getByText(text, { exact: true }).filter({ visible: true })
const tap = (page: Page, text: string) => shown(page, text).first().click()
const back = (page: Page) => page.getByLabel('返回').filter({ visible: true }).click()
const row = (page: Page, text: string) => page.locator('.row', { hasText: text }).filter({ visible: true })
async function sign(page: Page) {
  await signOnPad(page)
  // Without this wait the next tap could come while the signing screen is still open.
  await page.locator('[data-screen=jxgl]').waitFor({ state: 'detached' })
}
async function signPlace(page: Page, place: string) {
  // The pattern is anchored because 交底人签名 is also the end of 接受交底人签名 and would match both cells.
  await page
    .locator('.van-cell:visible', { hasText: new RegExp(`^${place}`) })
    .getByText('手写签名')
    .click()
  await sign(page)
}
async function saved(page: Page) {
  await tap(page, '保存')
  await shown(page, '保存成功!').waitFor()
  await tap(page, '确定')
}
/** Opens an entry anew from the whole menu, which lies below the shown screen. */
async function turnTo(page: Page, entry: string) {
  // Goes back just once, so callers must first leave any screen deeper than the entry's own.
  await back(page)
  await page.locator('[data-screen=indexForMore]').getByRole('button', { name: entry }).last().click()
}
/** Of several members who are left, the leader says who signs. */
async function signRequests(page: Page, ...contents: (string | [content: string, member: string])[]) {
  await turnTo(page, '检修签名')
  // Makes a pair of each request: a plain string becomes a list of one, which leaves `member`
  // undefined.
  for (const [content, member] of contents.map(request => [request].flat())) {
    await row(page, content).filter({ hasText: 'RWD-101' }).getByText(content).click()
    if (member) await tap(page, member)
    await sign(page)
  }
}

test('a work task sheet goes from its first signature to the finished tab', async () => {
  const [leader, group] = [await openPhone(), await openPhone()]
  await login(leader, 'wujun')
  await login(group, 'zhouqiang')
  for (const page of [leader, group]) await fromMenu(page, '工作任务单')

  await signRequests(leader, '工作任务单签发人签名')
  await signRequests(group, '小组负责人签名')
  await turnTo(leader, '检修签名')
  // While no way of permitting is chosen, this request leads to the sheet; once 电话许可 is set, the
  // same request leads to the pad.
  await row(leader, '许可方式签名').filter({ hasText: 'RWD-101' }).getByText('许可方式签名').click()
  await shown(leader, '轮到您：许可').waitFor()
  await tap(leader, '选择许可方式')
  await tap(leader, '电话许可')
  await shown(leader, '去签名').waitFor()
  await back(leader)
  await signRequests(leader, '许可方式签名')
  const members: [string, string][] = [
    ['小组成员马林签字', '马林'],
    ['小组成员赵磊签字', '赵磊'],
  ]
  // With three members left, then two, the leader is asked who signs; 李伟 is the last one, so
  // `pickMember` takes him unasked and no name is tapped.
  await signRequests(group, '许可通过签字', ...members, '小组成员李伟签字')

  await turnTo(group, '工作任务单')
  await row(group, 'RWD-101').getByText('开工').click()
  await tap(group, '新增安全交底')
  await group.getByPlaceholder('请输入工作内容').fill('更换绝缘子')
  await group.getByPlaceholder('请输入人员').fill('马林')
  await saved(group)
  // left unsigned, it is found again
  await back(group)
  await tap(group, '安全交底')
  for (const place of ['交底人签名', '接受交底人签名', '负责人签名']) await signPlace(group, place)
  await shown(group, '已完成').waitFor()
  // Read after reopening, so the value comes from the saved record.
  expect(await group.getByPlaceholder('请输入人员').inputValue()).toBe('马林')
  await back(group)

  await tap(group, '新增识别卡')
  await tap(group, '已识别')
  await tap(group, '杆号牌')
  await tap(group, '拍照')
  await shutter(group).click()
  await shown(group, '重拍').waitFor()
  await saved(group)
  for (const place of ['塔上人员', '小组负责人']) await signPlace(group, place)
  await shown(group, '已完成').waitFor()
  await back(group)

  await group.locator('.van-grid').getByText('作业控制卡').click()
  await tap(group, 'KZK-301')
  // A disabled checkbox may bear the same name, and a click needs exactly one match.
  await group.getByRole('checkbox', { name: '高处坠落' }).and(group.locator(':not(.van-checkbox--disabled)')).click()
  await tap(group, '添加验收')
  for (const field of ['验收范围', '验收人员', '验收记录']) await group.getByPlaceholder(`请输入${field}`).fill('已验')
  await saved(group)
  // Two steps back, out of the card and its list, so that the later `turnTo` reaches the menu.
  await back(group)
  await back(group)

  await turnTo(leader, '工作任务单')
  await row(leader, 'RWD-101').locator('strong').click()
  await tap(leader, '申请完工')
  await tap(leader, '完工时间')
  await leader.locator('.van-picker__confirm').click()
  await saved(leader)
  await row(leader, 'RWD-101').getByText('轮到您：终结').click()
  await tap(leader, '选择终结方式')
  await tap(leader, '当面终结')
  await tap(leader, '去签名')
  await sign(leader)
  // The leader's signature must have moved the sheet on before the group leader can find his
  // request.
  await shown(leader, '等待 小组负责人 确认终结').first().waitFor()
  await signRequests(group, '小组负责人终结签字')

  await back(leader)
  await leader.getByRole('tab', { name: '已完成' }).click()
  await row(leader, 'RWD-101').getByText('已完成').waitFor()
})
