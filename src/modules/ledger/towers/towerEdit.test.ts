import { expect, test } from 'vitest'
import { enterInto } from '@/kit/form/entries'
import { enter } from '@/kit/form/fields'
import { context } from '@/core/context'
import { feedback } from '@/core/feedback'
import { back, goto } from '@/core/screens'
import {
  answer,
  asked,
  askedAll,
  client,
  opened,
  question,
  settled,
  shownScreen,
  signIn,
  tapQuestion,
  tapSheet,
} from '../../../../test/client'
import { tapButton } from '../../../../test/lists'
import { deptListCtrl } from '../lines/tzLists'
import { towerDetailsModifyCtrl } from './towerDetailsModify'
import { towerModifyCtrl } from './towerModify'

const notices = () => feedback.overlays.map(one => one.text)

test('marked towers are locked in the order of the page, and the list starts anew', async () => {
  signIn()
  const ctrl = await opened(() => towerModifyCtrl({ item: 'l-qd' }))
  await tapButton(ctrl.tickActions(), '锁定')
  expect(notices()).toEqual(['请先选择杆塔!'])
  for (const at of [2, 0, 1, 2]) ctrl.ticks!.tap(ctrl.rows[at])
  await ctrl.tickActions()[1].tap()
  expect(asked('POST /appTowerModify/batchChangeLockStatus')).toEqual({ towerIds: 'l-qd-001,l-qd-002,', objType: '1' })
  expect(ctrl.ticks!.chosen).toEqual([])
  expect(ctrl.list.rows.slice(0, 3).map(row => row.lockStatus)).toEqual(['1', '1', '0'])
  const refused = ctrl.open(ctrl.rows[0])
  expect(notices().at(-1)).toBe('请先解锁!')
  expect(shownScreen()).toBeUndefined()
  await refused
  await ctrl.open(ctrl.rows[2])
  expect(shownScreen()).toEqual({ name: 'towerDetailsModify', params: { item: 'l-qd-003', lineId: 'l-qd' } })
})

test('a whole line is locked only after a question', async () => {
  signIn()
  const ctrl = await opened(() => towerModifyCtrl({ item: 'l-qd' }))
  await tapButton([ctrl.corner()], '整条线路')
  await tapSheet('锁定全部杆塔')
  await tapQuestion('取消')
  expect(askedAll('POST /appTowerModify/updateLockStatusByLineId')).toHaveLength(0)
  await tapButton([ctrl.corner()], '整条线路')
  await tapSheet('解锁全部杆塔')
  await tapQuestion('确定')
  expect(asked('POST /appTowerModify/updateLockStatusByLineId')).toEqual({ lineId: 'l-qd', lockStatus: '0' })
})

async function openTower(id = 'l-qd-003') {
  signIn()
  goto('towerModify', { item: 'l-qd' })
  goto('towerDetailsModify', { item: id, lineId: 'l-qd' })
  const ctrl = await opened(() => towerDetailsModifyCtrl(id, 'l-qd'))
  return ctrl
}

test('who goes back to his form when he reads what a colleague has entered is told of no failure', async () => {
  const ctrl = await openTower()
  const height = ctrl.sections.flatMap(({ fields }) => fields).find(({ key }) => key === 'nominalHeight')!
  enter(height, ctrl.tower, '32')
  Object.assign(client.world.tower('l-qd-003')!, { nominalHeight: '35' })
  await settled(ctrl.saveModify())
  expect(feedback.sheets[0].title).toContain('（您填写：32')
  await settled(feedback.sheets[0].choose(undefined))
  expect([notices(), asked('POST /appTowerModify/saveTowerModify')]).toEqual([[], undefined])
})

test('a corrected tower goes back with all its fields, names encoded once more', async () => {
  const ctrl = await openTower()
  expect(ctrl.title.value).toBe('220kV泉东线003号杆塔修改')
  const { towerName } = ctrl.tower
  ctrl.tower.towerName = ''
  const refused = ctrl.saveModify()
  expect(notices()).toEqual(['杆塔名称不能为空！'])
  await refused
  enterInto(ctrl.tower, { towerName, towerNo: '003 支', lineId: 'l-ds' })
  await ctrl.saveModify()
  const sent = asked('POST /appTowerModify/saveTowerModify')!
  expect(Object.keys(sent)).toHaveLength(36)
  // the user can fill in whatever goes back
  const keys = ctrl.sections.flatMap(({ fields }) => fields.map(({ key }) => String(key)))
  expect(Object.keys(sent).filter(key => !keys.includes(key))).toEqual(['id'])
  expect(sent).toMatchObject({
    id: 'l-qd-003',
    lineId: 'l-ds',
    towerNo: '003%20%E6%94%AF',
    towerXzqy: '',
    assetProp: '1',
  })
  expect(client.world.tower('l-qd-003')).toMatchObject({ towerNo: '003 支', lineName: '110kV东山线' })
  // back to the towers it was opened from, not to those of its new line
  expect(shownScreen()).toEqual({ name: 'towerModify', params: { item: 'l-qd' } })
})

test('a tower whose GPS position is corrected moves on all maps', async () => {
  const ctrl = await openTower()
  const { jdgps, wdgps, ...place } = client.world.tower('l-qd-010')!
  const fields = ctrl.sections.flatMap(section => section.fields)
  for (const [key, value] of Object.entries({ jdgps, wdgps }))
    enter(
      fields.find(one => one.key === key)!,
      ctrl.tower,
      value,
    )
  await ctrl.saveModify()
  const sent = asked('POST /appTowerModify/saveTowerModify')!
  expect(sent).toMatchObject({ jdgps, wdgps })
  for (const key of ['longitudeGb', 'latitudeGb', 'longitudeBaidu', 'latitudeBaidu'] as const)
    expect(Number(sent[key]), key).toBeCloseTo(Number(place[key]), 5)
  expect(client.world.tower('l-qd-003')).toMatchObject({ longitudeGps: jdgps, latitudeGps: wdgps })
})

test.each([
  ['', ['117.05']],
  ['', ['117.05', '']],
  ['36.65', ['1', '']],
])(
  'a tower with the GPS latitude "%s" stays where the maps have it when its longitude becomes %j',
  async (wdgps, typed) => {
    const tower = client.world.tower('l-qd-003')!
    Object.assign(tower, { longitudeGps: '', latitudeGps: wdgps, jdgps: '', wdgps })
    const { longitudeGb, latitudeGb, longitudeBaidu, latitudeBaidu } = tower
    const ctrl = await openTower()
    const longitude = ctrl.sections.flatMap(({ fields }) => fields).find(({ key }) => key === 'jdgps')!
    for (const text of typed) enter(longitude, ctrl.tower, text)
    await ctrl.saveModify()
    const sent = asked('POST /appTowerModify/saveTowerModify')
    expect(sent).toMatchObject({ jdgps: typed.at(-1), wdgps, longitudeGb, latitudeGb, longitudeBaidu, latitudeBaidu })
  },
)

test('a tower does not get the number of another unawares', async () => {
  const ctrl = await openTower()
  enterInto(ctrl.tower, { towerNo: '020' })
  await settled(ctrl.saveModify())
  expect(await tapQuestion('返回')).toMatch(/^该线路已有编号为020的杆塔/)
  expect(askedAll('POST /appTowerModify/saveTowerModify')).toEqual([])
  // a whole section is renumbered one by one
  await settled(ctrl.saveModify())
  await tapQuestion('继续')
  expect(askedAll('POST /appTowerModify/saveTowerModify')).toHaveLength(1)
})

test('after a deletion the towers of the line that was chosen last are shown', async () => {
  const ctrl = await openTower()
  ctrl.tower.lineId = 'l-ds'
  void ctrl.deleteTower()
  await tapQuestion('确定')
  expect(shownScreen()).toEqual({ name: 'towerModify', params: { item: 'l-ds' } })
  back()
  expect(shownScreen()?.params.item).toBe('l-qd')
})

test('a station no longer counts a deleted tower, nor one that now stands on a line of another', async () => {
  const moved = await openTower('l-qd-003')
  enterInto(moved.tower, { lineId: 'l-ds', towerNo: '900' })
  await moved.saveModify()
  const deleted = await openTower('l-qd-005')
  void deleted.deleteTower()
  await tapQuestion('确定')
  const ctrl = await opened(deptListCtrl)
  expect(ctrl.rows.slice(0, 2).map(row => row.towercou)).toEqual([618, 61])
})

test('a province keeps its towers in the cloud and their locks on the main server; a refused lock goes back', async () => {
  context.provincial = '1'
  const ctrl = await openTower()
  expect(ctrl.tower.towerNo).toBe('003')
  expect(client.requests.at(-1)?.key).toBe('POST /base/app/getTowerData')
  answer('POST /appTowerModify/lockUnlockTowerById', () => ({ status: '9' }))
  await ctrl.lockUnlockTowerById()
  expect(ctrl.tower.lockStatus).toBe('0')
  answer('POST /appTowerModify/lockUnlockTowerById', () => ({ status: 1 }))
  await ctrl.lockUnlockTowerById()
  expect(ctrl.tower.lockStatus).toBe('1')
  expect(asked('POST /appTowerModify/lockUnlockTowerById')?.objType).toBe('1')
  const list = await opened(() => towerModifyCtrl({ item: 'l-qd' }))
  // without a count there is no further page
  expect(list.list.rows.length).toBe(12)
  expect(list.list.more).toBe(false)
})

test('a deletion that is refused in words says so, and the tower stays open', async () => {
  const ctrl = await openTower()
  answer('POST /appTowerModify/deleteTowerById', () => ({ status: '1', flag: '删除失败，杆塔有巡视记录' }))
  void ctrl.deleteTower()
  await tapQuestion('确定')
  expect(question()?.text).toBe('删除失败，杆塔有巡视记录')
  expect(shownScreen()?.name).toBe('towerDetailsModify')
})

test('a tower that a colleague has changed since is not deleted before the user has seen that', async () => {
  const ctrl = await openTower()
  Object.assign(client.world.tower('l-qd-003')!, { towerNo: '003+1' })
  void ctrl.deleteTower()
  await tapQuestion('确定')
  await settled()
  expect(question()?.text).toBe('该记录刚被修改，没有删除，请核对。')
  expect([asked('POST /appTowerModify/deleteTowerById'), ctrl.tower.towerNo]).toEqual([undefined, '003+1'])
  await tapQuestion('确定')
  void ctrl.deleteTower()
  await tapQuestion('确定')
  await settled()
  expect(asked('POST /appTowerModify/deleteTowerById')).toEqual({ id: 'l-qd-003' })
})

test('an answer without the tower gives no form that could blank it', async () => {
  answer('POST /appTowerModify/getTowerData', () => ({ t: { lineList: [] } }))
  expect((await openTower()).state.ready).toBe(false)
})
