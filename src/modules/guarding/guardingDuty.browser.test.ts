import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { guarding } from '../../../demo/guarding/store'
import {
  demoWorld,
  field,
  fromMenu,
  login,
  openPhone,
  phoneOf,
  rowWith,
  screenOf,
  shutter,
  tap,
} from '../../../test/e2e/browser'

async function choose(page: Page, form: Locator, label: string, choice: string) {
  await field(form, label).click()
  await page.getByText(choice, { exact: true }).last().click()
}

test('the office makes a task and dispatches a point; the guard signs in there and photographs', async () => {
  const office = await phoneOf('wangfang', '蹲守任务派发')
  const tasks = screenOf(office, 'dunShouTask')
  await tap(tasks, '新增任务')
  const task = screenOf(office, 'dunShouTaskAdd')
  await field(task, '任务名称').locator('input').fill('吊车作业蹲守')
  for (const [label, choice] of [
    ['蹲守主题', '防外力破坏蹲守'],
    ['蹲守类型', '施工现场'],
    ['蹲守等级', '一级'],
    ['任务类型', '特巡'],
    ['重复拍照', '允许'],
  ])
    await choose(office, task, label, choice)
  await tap(task, /蹲守规则/)
  await tap(task, '全天值守')
  await tap(task, '提交')

  await tap(rowWith(tasks, '吊车作业蹲守'), '派发')
  const form = screenOf(office, 'renwupaifa')
  await choose(office, form, '班组', '输电运维二班')
  await choose(office, form, '蹲守人员', '赵磊')
  await choose(office, form, '蹲守范围', '100米以内')
  await choose(office, form, '线路', '220kV泉东线')
  await choose(office, form, '蹲守类型', '施工现场')
  await choose(office, form, '蹲守对象', '220kV泉东线002号杆塔')
  await tap(form, '派发')
  await tap(rowWith(tasks, '吊车作业蹲守'), '蹲守点')
  await rowWith(screenOf(office, 'dunShouDianList'), '220kV泉东线002号杆塔').getByText('赵磊').waitFor()

  const guard = await phoneOf('zhaolei', '我的蹲守')
  await tap(rowWith(screenOf(guard, 'dunShouList'), '002号杆塔'), '去蹲守')
  const rules = screenOf(guard, 'dunShouDetail')
  await tap(rowWith(rules, '全天值守'), '签到拍照')
  const visit = screenOf(guard, 'dunShouQianDao')
  // he stands at the tower before: too far away for a point of 100 metres
  await visit.getByText('附近没有可签到的地点').waitFor()
  const { wdgps, jdgps } = demoWorld().tower('l-qd-002')!
  await guard.context().setGeolocation({ latitude: Number(wdgps), longitude: Number(jdgps) })
  await tap(visit, '重新定位')
  await tap(visit, '在此签到')
  for (const left of ['还需拍摄 2 张照片', '还需拍摄 1 张照片']) {
    await visit.getByText(left).waitFor()
    await tap(visit, '拍照')
    await shutter(guard).click()
  }
  await visit.getByText('应拍照片已拍完').waitFor()
  await expect.poll(() => guarding(demoWorld()).records[0].picList.length).toBe(2)
  await tap(visit, '返回')

  await tap(rowWith(rules, '全天值守'), '拍照记录')
  const records = screenOf(guard, 'dunShouTakePhoto')
  await records.getByText('已拍2/应拍2').waitFor()
  expect(await records.locator('.picture-grid img').count()).toBe(2)
})

test('the brief shows what an office has written, and runs nothing of it', async () => {
  const page = await openPhone()
  await page.route('**/dunshou/getDuanDianThemeInfo*', route =>
    route.fulfill({
      json: {
        themeName: '保电',
        simpleTheme:
          '<p onclick="hit=1">每<b>两小时</b>巡视</p><script>hit=1</script><img src="x" onerror="hit=1">' +
          '<a href="javascript:hit=1">链接</a><iframe src="/"></iframe><svg><script>hit=1</script></svg>',
      },
    }),
  )
  await login(page, 'zhaolei')
  await fromMenu(page, '我的蹲守')
  await tap(rowWith(screenOf(page, 'dunShouList'), '001号杆塔'), '详情')
  await tap(page, '点击查看主题简题')
  const text = page.locator('.rich-text')
  await text.getByText('两小时').click()
  expect(await text.evaluate(node => [...node.querySelectorAll('*')].map(one => one.tagName))).toEqual([
    'P',
    'STRONG',
    'IMG',
  ])
  expect(await page.evaluate(() => 'hit' in window)).toBe(false)
  await tap(page, '点击收起主题简题')
  await text.waitFor({ state: 'detached' })
})
