import { expect, test, vi } from 'vitest'
import { qavdb } from '@/core/database'
import { locals } from '@/core/locals'
import { goto } from '@/core/screens'
import { dayTasks } from '@/domain/local/plans'
import { openScreen, settled, shownScreen, signIn, tapQuestion } from '../../../../test/client'
import { download } from '../../../../test/downloads'
import { putFlights } from '../../../../test/flights'
import { offlinePlansCtrl } from './offlinePlans'

async function open(province = false) {
  const screen = openScreen(() => offlinePlansCtrl({ item: '2', province })).ctrl
  await vi.waitFor(() => expect(screen.list.loaded).toBe(true))
  return screen
}

test.each([
  [false, 'jxFlightTour_offline'],
  [true, 'uavProvincialPlanTower_offline'],
])("the pilot's own unfinished plans of one type are listed (province: %s), and open %s", async (province, name) => {
  signIn('chenfei')
  await download.droneParameters()
  for (const id of ['dp-8', 'dp-9']) await download.dayPlan(id)
  const own = { user_id: 'u-chenfei', plan_type: '2' }
  await qavdb.transaction([
    dayTasks.insert({ ...own, id: 'finished', status: '2' }),
    dayTasks.insert({ ...own, id: 'bare' }),
    dayTasks.insert({ ...own, id: 'foreign', user_id: 'u-gaolin' }),
  ])
  const screen = await open(province)
  expect(screen.title).toBe('正常巡视')
  expect(screen.rows.map(plan => plan.id)).toEqual(['dp-8', 'bare'])
  await screen.open(screen.rows[0])
  expect(shownScreen()).toMatchObject({
    name,
    params: { type: '2', item: { id: 'dp-8', typeStr: '精细化巡视', planTowerNums: 6 } },
  })
})

test.each([
  ['a finished plan does not read as one that was never downloaded', [{ status: '2' }], '都已完成'],
  ['without any plan the pilot is told to download one', [], '机巡计划下载'],
])('%s', async (_, plans, text) => {
  signIn('chenfei')
  await download.droneParameters()
  const own = { id: 'finished', user_id: 'u-chenfei', plan_type: '2' }
  await qavdb.transaction(plans.map(plan => dayTasks.insert({ ...own, ...plan })))
  expect((await open()).empty).toContain(text)
})

test('a plan tells how far it is also before its towers are opened', async () => {
  signIn('chenfei')
  await Promise.all([download.droneParameters(), download.dayPlan('dp-8')])
  await putFlights({ id: 'a', dayTaskId: 'dp-8', dayTaskTowerId: 'dp-8-001' })
  expect((await open()).rows).toMatchObject([{ id: 'dp-8', cTowerNums: 1 }])
})

test.each(['取消', '确定'])("without the drone's parameters no plan is listed, and %s leads back", async button => {
  signIn('chenfei')
  await download.dayPlan('dp-8')
  locals.empty('machineParams_uav')
  goto('offlineIndex')
  goto('jxFlightPlanList_offline', { item: '2' })
  const screen = await open()
  await settled()
  expect(screen.rows).toEqual([])
  expect(await tapQuestion(button)).toContain('配置信息未下载')
  expect(shownScreen()?.name).toBe('offlineIndex')
})
