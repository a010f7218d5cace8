import { expect, test, vi } from 'vitest'
import { readDate } from '@/core/dates'
import { goto, stack } from '@/core/screens'
import type { CheckInTarget } from '@/domain/visit/target'
import { answers as patrol, rules } from '../../../../demo/patrol/patrol'
import {
  answer,
  asked,
  askedAll,
  client,
  openScreen,
  settled,
  sheet,
  shownScreen,
  signIn,
  silence,
  tapQuestion,
  tapSheet,
} from '../../../../test/client'
import { noteFormCtrl } from '../notes/noteForm'
import { qianDaoCtrl } from './qianDao'
import { qiandao_yiganliutaCtrl } from './qiandao_yiganliuta'

const signInUrl = 'POST /xunshi/towerSignIn'
const shownTower = () => shownScreen()!.params as { qianDaoTowerParams: CheckInTarget }
/** Stands at a tower, with its first page open. */
async function arrived() {
  signIn('liwei')
  rules.seconds = 0
  client.world.settings.qiantui_show_ptr = { value: '0' }
  const { id, towerName, wdgps, jdgps } = client.world.tower('l-qd-002')!
  client.fix = { latitude: Number(wdgps), longitude: Number(jdgps), altitude: 80 }
  goto('riChangXunShi')
  goto('qianDao', { qianDaoTowerParams: { id, towerName, opstatus: '-1' } })
  const first = openScreen(() => qianDaoCtrl(shownTower()))
  await settled()
  return first
}
/** Checks in there, and photographs. */
async function checkedIn() {
  const first = await arrived()
  await first.ctrl.qiandao()
  await first.ctrl.units.takeUnitPhoto(first.ctrl.units.units[1])
  return first
}
/** Goes on to the page with the dangers and the crossings. */
async function crossings({ ctrl: before, leave }: Awaited<ReturnType<typeof checkedIn>>) {
  before.gotoCrossings()
  leave()
  const { ctrl, show } = openScreen(() => qiandao_yiganliutaCtrl(shownTower()))
  await settled()
  return Object.assign(ctrl, { show })
}

test('the page with the dangers and the crossings goes on with the visit, and back', async () => {
  const ctrl = await crossings(await checkedIn())
  expect(stack.slice(-2).map(({ name }) => name)).toEqual(['riChangXunShi', 'qiandao_yiganliuta'])
  expect(ctrl.units.units[1].photoList).toHaveLength(1)
  expect(ctrl.state.item.dangers?.[0]).toMatchObject({ recordRemarks: 'A相绝缘子破损1片' })
  ctrl.gotoQianDao()
  expect(shownScreen()).toMatchObject({
    name: 'qianDao',
    params: { qianDaoTowerParams: { opId: ctrl.state.item.opId } },
  })
})

test('what is reported from the open section stands in it on the return', async () => {
  const ctrl = await crossings(await checkedIn())
  await ctrl.dangers.toggle()
  const { length } = ctrl.dangers.rows!
  const url = 'GET /user/findDangerForQianDao'
  const list = client.answers[url]
  answer(url, async (...call) => {
    const answered = (await list(...call)) as { t: { list: object[] } }
    return { ...answered, t: { list: [{ id: 'new' }, ...answered.t.list] } }
  })
  ctrl.show()
  await settled()
  expect(ctrl.dangers.rows).toHaveLength(length + 1)
})

test('a visit that ends there has the remark and the abnormal photo of the first page', async () => {
  const first = await checkedIn()
  const [, unit] = first.ctrl.units.units
  const marking = first.ctrl.units.openPhotoMenu(unit.value, unit.photoList[0])
  await tapSheet('异常')
  await vi.waitFor(() => expect(sheet()).toContain('绝缘子破损'))
  await tapSheet('绝缘子破损')
  await marking
  first.ctrl.state.remark = '塔基有积水'
  await settled()
  const ctrl = await crossings(first)
  await settled(ctrl.out.run())
  await tapQuestion('确定')
  expect(asked('POST /xunshi/towerSignOut')).toMatchObject({ remark: '塔基有积水', fenxiancount: '1' })
})

test('a check-in whose answer got lost is not made again from there', async () => {
  const first = await arrived()
  answer(signInUrl, (...call) => {
    patrol[signInUrl](...call)
    return silence()
  })
  await first.ctrl.qiandao()
  const ctrl = await crossings(first)
  expect(ctrl.state.item.opId).toBeUndefined()
  vi.setSystemTime(Date.now() + 60_000)
  await ctrl.qiandao()
  expect(askedAll(signInUrl)).toHaveLength(1)
  const { item, qiandaoPosition } = ctrl.state
  expect(item.opId).toBeTruthy()
  // the stay at the tower has begun with the first try
  expect(qiandaoPosition?.time).toBe(item.intime)
})

test("the stay at a tower is counted by the phone's clock, where the server's is ahead", async () => {
  const { ctrl } = await arrived()
  answer(signInUrl, () => ({ status: '0', t: { opid: 'op', intime: '2099-01-01 08:00:00' } }))
  await ctrl.qiandao()
  expect(ctrl.state.item.intime).toBe('2099-01-01 08:00:00')
  expect(readDate(ctrl.state.qiandaoPosition?.time)!.getTime()).toBeLessThanOrEqual(Date.now())
})

test('a note that was begun on the patrol, and could not be saved there, can be finished after the check-out', async () => {
  const { ctrl, show } = await checkedIn()
  const { opId: xsopId, id: towerId } = ctrl.state.item
  await ctrl.out.run()
  expect(ctrl.mayAddNote()).toBe(false)
  const note = openScreen(() => noteFormCtrl({ show: '0', xsopId, towerId })).ctrl
  note.draft.entered.qtRemarks = '横担锈蚀'
  await settled()
  show()
  expect(ctrl.mayAddNote()).toBe(true)
})
