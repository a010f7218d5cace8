import { beforeEach, expect, test, vi } from 'vitest'
import { computed } from 'vue'
import { context } from '@/core/context'
import { qavdb } from '@/core/database'
import { centerOffLine } from '@/core/offlineMode'
import { goto, resumes } from '@/core/screens'
import { dayTasks, planTowers } from '@/domain/local/plans'
import { checkTowerPosition, visitFiles, visits } from '@/domain/local/visits'
import { phone } from '@/plugins/phone'
import {
  client,
  localFile,
  openScreen,
  question,
  shownScreen,
  signIn,
  tapQuestion,
  tapSheet,
  toasts,
} from '../../../../test/client'
import { download } from '../../../../test/downloads'
import { labels, tapButton } from '../../../../test/lists'
import { cameras, configure, north, standAway, until } from '../../../../test/offlineVisits'
import { rgDayTaskOfflineCtrl } from './rgDayTask_offline'
import { rgDayTaskTowersOfflineCtrl } from './rgDayTaskTowers_offline'
import { rgQianDao_offlineCtrl } from './rgQianDao_offline'

/** The demo's plans: four towers, three of the corridor, and two of a special patrol. */
const [body, corridor, special] = ['dp-1', 'dp-2', 'dp-3']
const units = { olvu_xunshi_zy: '3,100,1' }
let watermarks: () => string[]
beforeEach(async () => {
  signIn('liwei')
  for (const id of [body, corridor, special]) await download.dayPlan(id)
  centerOffLine()
  context.internetStatus = false
  watermarks = cameras()
})

async function plans() {
  const { ctrl } = openScreen(rgDayTaskOfflineCtrl)
  await until(() => ctrl.list.loaded)
  return ctrl
}
async function towersOf(planId: string) {
  const item = (await plans()).rows.find(plan => plan.id === planId)!
  const { screen } = openScreen(() => rgDayTaskTowersOfflineCtrl({ item })).ctrl
  await until(() => screen.list.loaded)
  return screen
}
/** Opens a tower from its list, as after a restart. */
async function open(planId: string, index = 0) {
  const item = (await towersOf(planId)).rows[index]
  const { ctrl } = openScreen(() => rgQianDao_offlineCtrl({ item }))
  await until(() => ctrl.visit.loading.ready)
  return { ...ctrl, ...ctrl.visit }
}
const progress = async (id: string) => {
  const { c_tower_num, status } = (await dayTasks.one({ id }))!
  const towers = (await planTowers.all({ day_task_id: id })).map(tower => tower.status).join('')
  return { done: c_tower_num, status, towers }
}

test('a plan is walked tower by tower, and leaves the list with its last one', async () => {
  await configure({ ...units, patrol_app_diatance: '5000', patrol_app_in: '1', patrol_app_out: '' })
  await tapButton((await plans()).buttons(), '巡视记录')
  expect(toasts()).toEqual(['暂无巡视记录'])
  await (await open(special)).qiandao()
  expect(await progress(special)).toEqual({ done: 0, status: '0', towers: '10' })

  let page = await open(special)
  expect(page.units.units.map(unit => unit.label)).toEqual(['基础', '塔全貌'])
  await page.units.takeUnitPhoto(page.units.units[0])
  await page.out.run()
  expect(question()).toMatchObject({ title: '温馨提示', text: '您还有部件未进行拍照！' })
  await tapQuestion('确定')
  page = await open(special)
  client.script['10'] = `{code:3,filePath:''},{code:1,filePath:'${localFile('c.jpg')}'}`
  await page.units.gotoTakePhoto()
  await page.out.run()
  await page.out.run()
  expect(await progress(special)).toEqual({ done: 1, status: '0', towers: '20' })
  expect(await visits.one()).toMatchObject({
    opobjid: 'l-qd-002',
    opobjname: '220kV泉东线002',
    tower_no: '002',
    line_id: 'l-qd',
    day_task_id: special,
    op_type: '2',
    from_opid: '2',
    daota: '1',
    in_sheng: '',
    in_jd_baidu: '',
    sspflag: '0',
    opstatus: '2',
  })
  const rows = await visitFiles.all()
  expect(
    rows.map(({ fileremarkname: name, itemid, filedesc, tableid }) => ({ name, itemid, filedesc, tableid })),
  ).toEqual([
    { name: '签到' },
    { name: 'Tamsel', itemid: 'dp-3-002', filedesc: '基础', tableid: '0' },
    { name: 'Tamsel', itemid: 'dp-3-002', filedesc: '塔全貌', tableid: '1' },
    { name: '签退' },
  ])
  expect(watermarks().slice(1)).toEqual(['220kV泉东线002号杆塔(基础)<br/>', '220kV泉东线002(签退)<br/>'])

  page = await open(special, 1)
  await page.qiandao()
  expect(labels((await plans()).buttons())).toEqual(['巡视记录(1条待上传)'])
  for (const unit of page.units.units) await page.units.takeUnitPhoto(unit)
  await page.out.run()
  expect(await progress(special)).toEqual({ done: 2, status: '2', towers: '22' })
  expect(await progress(body)).toEqual({ done: 0, status: '0', towers: '0000' })
  expect((await plans()).rows.map(plan => plan.id)).toEqual([body, corridor])
})

test('in the corridor the arrival and the check-in have different distances, and no photo is needed', async () => {
  await configure({ ...units, patrol_app_diatance: '500', sign_langdao_distance_zx: '200', patrol_app_in: '0' })
  standAway(-600)
  const page = await open(corridor)
  await until(() => page.state.inRange)
  await page.qiandao()
  expect(question()?.text).toMatch(/^签到条件不满足，请保持与杆塔200米以内，目前距离杆塔\d+\.\d+米！$/)
  standAway(0)
  await page.qiandao()
  await qavdb.transaction([dayTasks.remove({})])
  await page.out.run()
  expect(await visits.one()).toMatchObject({ opstatus: '2', op_type: '1', daota: '2', from_opid: '' })
  expect(watermarks()).toEqual([])
  expect(toasts()).toContain('签退成功！')
})

test('a plan that is downloaded again keeps its progress, and still ends with its last tower', async () => {
  await configure(units)
  async function visit(index: number) {
    const page = await open(corridor, index)
    await page.qiandao()
    await page.out.run()
  }
  await visit(0)
  await download.dayPlan(corridor)
  const list = await plans()
  expect(list.look(list.rows.find(plan => plan.id === corridor)!).right).toBe('已巡1/3基')
  await visit(1)
  await visit(2)
  expect(await progress(corridor)).toEqual({ done: 3, status: '2', towers: '222' })
})

test('the minimum stay runs from the check-in, also over a restart', async () => {
  await configure({ ...units, qiantui_show_time: '60', qiantui_langdao_show_time: '5' })
  const pass = (minutes: number) =>
    qavdb.run("UPDATE olvu_job_op SET intime = datetime('now', 'localtime', ?)", [`-${minutes} minutes`])
  const page = await open(corridor)
  await page.qiandao()
  await page.out.run()
  expect(Math.ceil(page.stay.left / 10)).toBe(30)
  expect((await visits.one())?.opstatus).toBe('1')
  await pass(2)
  expect(Math.ceil((await open(corridor)).stay.left / 10)).toBe(18)
  await pass(10)
  await (await open(corridor)).out.run()
  expect((await visits.one())?.opstatus).toBe('2')
})

test.each([false, true])('a checked position goes into the record with its photo (restart: %s)', async restart => {
  await configure(units)
  const place = { longitude_gps: '117.05', latitude_gps: north(-2000).toFixed(6) }
  await qavdb.transaction([
    visitFiles.insert({ id: 'old', opid: 'earlier', type: 99, buiid: 'l-qd-001', user_id: 'u-liwei' }),
  ])
  let page = await open(body)
  void page.jiaoyanTower()
  await tapQuestion('是')
  const { item, answer } = shownScreen()!.params
  await checkTowerPosition({ ...item, day_task_id: item.dayTaskId }, place, '/check.jpg')
  answer({ ...place, opstatus: '3' })
  standAway(-2000)
  if (restart) page = await open(body)
  await page.qiandao()
  const visit = (await visits.one())!
  expect(visit).toMatchObject({ in_sheng: '1', in_jd_baidu: '117.05', in_wd_baidu: place.latitude_gps })
  expect((await visitFiles.all()).map(row => row.opid)).toEqual(['earlier', visit.opid])
})

test('a tower without coordinates asks for its check, and no longer once that is made', async () => {
  await configure(units)
  const [item] = (await towersOf(body)).rows
  const { visit, jiaoyanTower } = openScreen(() => rgQianDao_offlineCtrl({ item: { ...item, latitude_gps: '' } })).ctrl
  const shown = computed(() => visit.state.nowhere)
  expect(shown.value).toBe('该杆塔没有坐标，请先进行杆塔校验！')
  void jiaoyanTower()
  await tapQuestion('是')
  shownScreen()!.params.answer({ latitude_gps: '36.66', longitude_gps: '117.05', opstatus: '3' })
  await until(() => !shown.value)
})

test('without photo units the user is sent back', async () => {
  await configure({})
  goto('rgDayTask_offline')
  const [item] = (await towersOf(body)).rows
  goto('rgQianDao_offline', { item })
  const { visit } = openScreen(() => rgQianDao_offlineCtrl({ item })).ctrl
  await until(question)
  await visit.qiandao()
  expect(question()?.text).toBe('检测到您未下载系统数据,不能进行签到,请在有网情况下进行下载！')
  expect(shownScreen()?.name).toBe('rgDayTask_offline')
  expect(await visits.count()).toBe(0)
})

test("the company's last choice of units holds; a camera that never answers is free after 800 ms", async () => {
  const choices: [string, string][] = [
    ['c-jn', '1'],
    ['c-jn', '4'],
    ['qavwgzb', '3'],
  ]
  await configure({ olvu_xunshi_zy: choices })
  const page = await open(body)
  await page.qiandao()
  expect(page.units.units.map(unit => unit.value)).toEqual(['4'])
  vi.useFakeTimers({ toFake: ['Date'] })
  client.script.takePhoto = () => new Promise(() => {})
  for (const wait of [0, 799, 1]) {
    vi.setSystemTime(Date.now() + wait)
    void page.units.takeUnitPhoto(page.units.units[0])
  }
  await until(() => watermarks().length)
  expect(watermarks()).toHaveLength(2)
})

test.each([
  ['1', undefined, false],
  ['1', '1', true],
  ['0', undefined, true],
])('photos after the check-out, configured %s and sent %s', async (xunshi_jixupaizhao, remark, readonly) => {
  await configure({ ...units, xunshi_jixupaizhao })
  const page = await open(corridor)
  await page.qiandao()
  await page.out.run()
  await qavdb.transaction([visits.update({}, { remark })])
  const again = await open(corridor)
  expect({ readonly: again.readonly(), sealed: again.units.sealed }).toEqual({ readonly, sealed: true })
})

test('the towers come nearest first in pages of ten, within the limit that is chosen', async () => {
  const mine = { day_task_id: body, user_id: 'u-liwei', longitude_gps: '117.05' }
  const row = (km: number) => ({
    ...mine,
    id: `${km}`,
    tower_id: `${km}`,
    tower_name: `塔${km}`,
    latitude_gps: north(km * 999),
  })
  const others = [
    { ...mine, id: 'lost', tower_id: 'lost' },
    { ...row(0), user_id: 'u-wangfang' },
  ]
  const rows = [12, 11, 10, 9, 8, 7, 6, 5, 4, 3, 2, 1].map(row)
  await qavdb.transaction([planTowers.remove({}), planTowers.insert([...others, ...rows])])
  const screen = await towersOf(body)
  const ids = () => screen.rows.map(tower => tower.id).join(' ')
  expect({ ids: ids(), distance: screen.rows[0].distance }).toEqual({ ids: '1 2 3', distance: '1公里内' })
  const chosen = screen.corner()!.tap()
  await tapSheet('全部')
  await chosen
  expect({ limit: context.rgshTowerDistance, rows: screen.rows.length }).toEqual({ limit: 0, rows: 10 })
  await screen.list.loadMore()
  expect(ids()).toBe('1 2 3 4 5 6 7 8 9 10 11 12 lost')
  screen.text = '塔1'
  await screen.restart()
  expect(ids()).toBe('1 10 11 12')
})

test('who comes back from a tower sees at once that it is done, while the phone still looks for his place', async () => {
  await configure(units)
  const screen = await towersOf(corridor)
  const page = await open(corridor)
  await page.qiandao()
  await page.out.run()
  client.fix = new Promise(() => {}) as never
  resumes.tell(700_000)
  await until(() => screen.rows[0].opstatus === '2')
  expect(screen.rows[0]).toMatchObject({ tower_id: 'l-qd-001', distance: '10米内' })
})

test('without a fix all towers of the plan are there, in its order', async () => {
  vi.spyOn(phone, 'fix').mockRejectedValue(new Error('定位失败'))
  const screen = await towersOf(body)
  const inPlan = (await planTowers.all({ day_task_id: body })).map(tower => tower.id)
  expect(screen.rows.map(tower => tower.id)).toEqual(inPlan)
  expect({ said: question()?.text, distance: screen.rows[0].distance }).toEqual({ said: '定位失败', distance: '未知' })
  vi.restoreAllMocks()
})
