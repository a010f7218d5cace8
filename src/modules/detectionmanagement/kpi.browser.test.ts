import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { demoWorld, fromMenu, login, openPhone, phoneOf, shutter } from '../../../test/e2e/browser'

const shown = (page: Page) => page.locator('[data-screen]:not([inert])')
const field = (page: Page, label: string) => shown(page).getByLabel(label, { exact: true })
async function tap(page: Page, ...names: (string | RegExp)[]) {
  for (const name of names) await shown(page).getByRole('button', { name, exact: true }).last().click()
}
const tapSheet = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true }).last().click()
async function choose(page: Page, label: string, name: string | RegExp) {
  await shown(page)
    .getByRole('button', { name: new RegExp(`^${label} `) })
    .click()
  await page.locator('.shade').getByRole('button', { name, exact: true }).last().click()
}
const uploaded = (type: string) => [...demoWorld().uploads.keys()].some(path => path.includes(type))

test("a KPI task is dispatched, done, amended, and stands in the month's list", async () => {
  const leader = await phoneOf('wangfang', '巡检任务下达')
  await choose(leader, '项目', '接点测温')
  await choose(leader, '班组', '输电运维二班')
  await tap(leader, /^\W*执行人/, '赵磊')
  await choose(leader, '日期', /确/)
  await choose(leader, '线路', '110kV东山线')
  await tap(leader, /^\W*杆塔/, '007')
  await field(leader, '任务名称').fill('东山线复测')
  await tap(leader, '提交')
  await leader.locator('[data-screen=index]:not([inert])').waitFor()

  const lineman = await openPhone()
  await login(lineman, 'zhaolei')
  await lineman.getByText('菜单', { exact: true }).click()
  // his detections stay in the list, without a button
  async function nothingToDo() {
    await shown(lineman).getByRole('tab', { name: '进行中', selected: true }).waitFor()
    await shown(lineman).getByText('东山线复测').waitFor({ state: 'hidden' })
  }
  await tap(lineman, /巡检任务$/, '执行', /拍照签到/)
  await shutter(lineman).click()
  await lineman.getByAltText('签到照片').waitFor()
  await choose(lineman, '天气', '阴')
  await field(lineman, '耐张线夹 A相').fill('41.5')
  await choose(lineman, '结论', '不合格')
  await tap(lineman, '提交')
  await nothingToDo()
  await expect.poll(() => uploaded('xjpz')).toBe(true)

  await lineman.getByRole('tab', { name: '已完成' }).click()
  await shown(lineman).getByText('不合格').first().waitFor()
  await tap(lineman, '修改')
  await expect.poll(() => field(lineman, 'A相').inputValue()).toBe('41.5')
  await field(lineman, 'A相').fill('14.5')
  await choose(lineman, '结论', '合格')
  await tap(lineman, '提交')
  await lineman.getByRole('button', { name: '仍要提交' }).click()
  await nothingToDo()

  await fromMenu(leader, '巡检项目')
  await shown(leader).getByRole('button', { name: '查看记录', exact: true }).first().click()
  await tap(leader, /东山线007号杆塔/, /接点温度/)
  await expect.poll(() => field(leader, '耐张线夹 A相').inputValue()).toBe('14.5')
  await expect.poll(() => field(leader, '结论').inputValue()).toBe('合格')
  const photo = shown(leader).getByAltText('照片')
  await expect.poll(() => photo.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(0)
})

test('a crossing point is set up and checked, and the team leader finds the check by its person', async () => {
  const lineman = await openPhone()
  await login(lineman, 'liwei')
  await lineman.getByText('菜单', { exact: true }).click()
  await tap(lineman, /交跨排查$/, '新增交跨点')
  await choose(lineman, '线路', '220kV泉东线')
  await tap(lineman, /两侧杆塔/, '007', '009', '008', '009', /两侧杆塔/)
  const texts = { 耐张段: '4-11', 跨越段: '7-8', 被跨越物: '李家鱼塘', 一级单位: '东城镇', 二级单位: '李家村' }
  for (const [label, text] of Object.entries(texts)) await field(lineman, label).fill(text)
  await choose(lineman, '跨越类别', '河流鱼塘')
  await choose(lineman, '轻重缓急程度', '重要')
  await tap(lineman, '提交')

  await shown(lineman).getByText('220kV泉东线(4-11)跨李家鱼塘').click()
  await choose(lineman, '标准参数', /^鱼塘/)
  await field(lineman, '实测水平距离').fill('12.5')
  await tap(lineman, /添加照片/)
  await tapSheet(lineman, '相机')
  await shutter(lineman).click()
  await lineman.getByAltText('照片').waitFor()
  await tap(lineman, '提交')
  await lineman.locator('[data-screen=acrossCheck]:not([inert])').waitFor()
  await expect.poll(() => uploaded('jiaokuapaicha')).toBe(true)

  const leader = await phoneOf('wangfang', '交跨排查记录')
  await shown(leader)
    .getByText(/跨泉东高速/)
    .waitFor()
  expect(await leader.getByText(/李家鱼塘/).count()).toBe(0)
  await tap(leader, /筛选/)
  await leader.getByLabel('人员').click()
  await tapSheet(leader, '李伟')
  await tapSheet(leader, '查询')
  await tap(leader, /李家鱼塘/)
  await shown(leader).getByText('12.5 m').waitFor()
  expect(await shown(leader).getByAltText('照片').count()).toBe(1)
})
