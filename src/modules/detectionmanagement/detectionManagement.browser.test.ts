import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { choose, demoWorld, fromMenu, login, openPhone, screenOf, shutter, told } from '../../../test/e2e/browser'

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const row = (page: Page, state: string, hasText: string) => screenOf(page, state).locator('.row', { hasText })

async function atTower(name: string, towerId: string) {
  const { wdgps, jdgps } = demoWorld().tower(towerId)!
  const page = await openPhone({ geolocation: { latitude: Number(wdgps), longitude: Number(jdgps) } })
  await login(page, name)
  return page
}

test('a warning becomes a task, the task a record, and a manager finds both in the statistics', async () => {
  const manager = await atTower('liuyang', 'l-qd-001')
  const open = (state: string) => manager.evaluate(name => (window as any).goto(name), state)
  const passed = row(manager, 'detectTj', '零值检测').locator('b').first()
  await open('detectTj')
  const before = Number(await passed.innerText())
  await manager.goBack()

  const leader = await atTower('wangfang', 'l-qd-004')
  await fromMenu(leader, '附近杆塔')
  await leader
    .getByRole('button', { name: /此杆塔存在1项超期告警/ })
    .first()
    .click()
  await row(leader, 'jcWarningDetail', '220kV泉东线 004').filter({ hasText: '零值检测' }).click()
  await button(leader, '下达任务').click()
  await leader.getByRole('button', { name: /执行人/ }).click()
  await button(leader, '李伟').click()
  await button(leader, '提交').click()
  await told(leader, '保存成功！')

  const lineman = await atTower('liwei', 'l-qd-004')
  await fromMenu(lineman, '检测任务')
  await row(lineman, 'detectionTask', '由告警页面生成').getByRole('button', { name: '去检测' }).click()
  await choose(lineman, '管控人员', '王芳')
  await choose(lineman, '相别', 'B相')
  await lineman.getByLabel('绝缘串序号').fill('1')
  await choose(lineman, '是否合格', '合格')
  await button(lineman, '保存').click()
  await screenOf(lineman, 'olvuDetectionLzjcForm').waitFor({ state: 'detached' })

  await open('detectRwTj')
  await row(manager, 'detectRwTj', '输电运维一班').getByText('输电运维一班').click()
  await row(manager, 'yjzDetectRwTj', '零值检测').getByRole('button', { name: '已完成' }).click()
  await row(manager, 'detectRwTjList', '220kV泉东线004号杆塔').getByText('已检测').waitFor()
  await open('detectTj')
  expect(Number(await passed.innerText())).toBe(before + 1)
  await passed.click()
  await row(manager, 'detectLzjcList', '220kV泉东线 004').getByText('合格', { exact: true }).waitFor()
})

test('a supervised tower is recorded only from nearby, saved, taken up again and submitted', async () => {
  const page = await atTower('liwei', 'l-qd-005')
  const tower = (no: string) => row(page, 'jsjdDayTowerPatrol', `泉东线${no}号`)
  await fromMenu(page, '技术监督')
  await row(page, 'jsjdDayPlanList', '红外测温').click()
  await tower('001').getByRole('button', { name: '检测', exact: true }).click()
  await page.getByText(/^您距离杆塔/).waitFor()
  await button(page, '确定').click()

  await tower('005').getByRole('button', { name: '检测', exact: true }).click()
  await page.getByLabel('实测值').fill('36.5')
  await choose(page, '天气', '晴')
  await page.getByRole('button', { name: '添加照片' }).click()
  await button(page, '相机').click()
  await shutter(page).click()
  await page.getByAltText('照片').waitFor()
  await button(page, '保存').click()
  await tower('005').getByText('已保存，待提交').click()

  await screenOf(page, 'jsjdDayPatrolJianCe').locator('img[src^=http]').waitFor()
  expect(await page.getByLabel('实测值').inputValue()).toBe('36.5')
  await page.getByLabel('检测说明').fill('接点温度正常')
  await button(page, '提交').click()
  // the other circuit of the structure is done with it
  await page.getByRole('tab', { name: /已检测\s*2/ }).click()
  await tower('005').getByRole('button', { name: '查看', exact: true }).click()
  await page.getByText('接点温度正常').waitFor()
  await page.getByText('220kV泉东线005号杆塔(辅)').waitFor()
  await page.waitForFunction(() => document.querySelector<HTMLImageElement>('.picture-grid img')?.naturalWidth)
})
