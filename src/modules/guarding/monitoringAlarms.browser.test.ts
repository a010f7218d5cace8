import { expect, test } from 'vitest'
import { orders } from '../../../demo/monitoring/alarms'
import { demoWorld, login, openPhone, phoneOf, rowWith, screenOf, shutter, tap } from '../../../test/e2e/browser'

test('a lineman sees to an alarm and reports the hazard; the reviewer wants it done again, and he reads why', async () => {
  const page = await phoneOf('zhaolei', '告警工单')
  const list = screenOf(page, 'alarmPatrolList')
  await tap(rowWith(list, '110kV东山线 021'), '处置')
  const form = screenOf(page, 'alarmPatrol')
  await form.locator('textarea').fill('已劝离施工人员')
  await tap(form, /添加照片/)
  await tap(page, '相机')
  await shutter(page).click()
  await form.getByAltText('照片').waitFor()
  await tap(form, '保存并上报隐患')
  await screenOf(page, 'dangerReport')
    .getByText(/110kV东山线.*021/)
    .first()
    .waitFor()
  const order = orders(demoWorld()).find(one => one.id === 'alarm-110kV东山线-2')!
  expect(order).toMatchObject({ status: '1', disposals: [{ disposalPersonnelName: '赵磊', fileList: [{}] }] })

  const reviewer = await openPhone()
  await login(reviewer, 'sunhao')
  await reviewer.evaluate(() => (window as any).goto('dshwjlistDangerRecord'))
  const hub = screenOf(reviewer, 'dshwjlistDangerRecord')
  await hub.getByText('110kV东山线 021').click()
  const review = screenOf(reviewer, 'shenheAlarmOrder')
  await review.getByText('已劝离施工人员').waitFor()
  await review.locator('textarea').fill('请悬挂警示牌')
  await tap(review, '驳回')
  await hub.getByText('110kV东山线 021').waitFor({ state: 'detached' })

  await tap(screenOf(page, 'dangerReport'), '返回')
  await list.getByText('处置中').click()
  await list.getByText('110kV东山线 021').click()
  const detail = screenOf(page, 'alarmPatrolDetail')
  await detail.getByText('处置未通过审核').waitFor()
  await detail.getByText('请悬挂警示牌').waitFor()
})
