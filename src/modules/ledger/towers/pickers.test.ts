/*
 * Tests the tower pickers by running their controllers against the test client: ticking and
 * adding, searching, finding towers nearby and navigating to one. Each controller test signs in
 * first, acts through rows, ticks or sheets, and then checks the requests sent and the screen
 * shown.
 */
import { expect, test, vi } from 'vitest'
import {
  answer,
  asked,
  askedAll,
  client,
  opened,
  openScreen,
  question,
  settled,
  shownScreen,
  signIn,
  tapSheet,
} from '../../../../test/client'
import { tapButton } from '../../../../test/lists'
import { chooseTowerCtrl } from './chooseTower'
import { myTowerCtrl } from './myTower'
import { nearbyTowerCtrl } from './nearbyTower'
import { towerlistCtrl, towerSearch } from './towerlist'

test('towers ticked on several pages are added together', async () => {
  signIn()
  const ctrl = await opened(() => chooseTowerCtrl({ item: { xlid: 'l-qd' } }))
  // Nothing is ticked yet, so the button must bring up the hint instead of sending a request.
  await tapButton(ctrl.tickActions(), '添加')
  expect(question()).toMatchObject({ title: '添加杆塔', text: '请先选择一个杆塔!' })
  await settled(question()!.answer(true))
  await ctrl.open(ctrl.list.rows[1])
  await ctrl.list.loadMore()
  expect(asked('GET /bas/chooseAddTower')).toMatchObject({ currentPage: '2', pageNum: '50', xlid: 'l-qd' })
  // A page holds 50 rows, so row 60 exists only after the second page has come; the first tick
  // must survive that loading.
  await ctrl.open(ctrl.list.rows[60])
  await tapButton(ctrl.tickActions(), '添加')
  expect(asked('POST /user/addMyTower')).toEqual({ towerIds: 'l-qd-002,l-qd-061', ownerId: 'u-liwei' })
  expect(shownScreen()?.name).toBe('myTower')
  const own = await opened(myTowerCtrl)
  expect(own.list.rows.map(row => row.id)).toContain('l-qd-061')
})

test('a word is searched for when the user pauses, and takes the ticks away', async () => {
  // The clock is replaced before the screen opens, so that the search delay runs on it.
  vi.useFakeTimers()
  signIn()
  const { ctrl } = openScreen(() => chooseTowerCtrl({ item: { xlid: 'l-qd' } }))
  await vi.advanceTimersByTimeAsync(10)
  await ctrl.open(ctrl.list.rows[0])
  // The texts follow each other by 100 ms, too quickly for the search to start in between.
  for (const text of ['0', '01', '012号']) {
    ctrl.text = text
    await vi.advanceTimersByTimeAsync(100)
  }
  await vi.advanceTimersByTimeAsync(500)
  // One request for the first page and one for the last text: "0" and "01" were never asked for.
  expect(askedAll('GET /bas/chooseAddTower')).toHaveLength(2)
  expect(asked('GET /bas/chooseAddTower')?.towerName).toBe(encodeURIComponent('012号'))
  expect(ctrl.list.rows.length).toBe(1)
  expect(ctrl.ticks!.chosen.length).toBe(0)
})

test('who comes back from a tower nearby is shown those around him now', async () => {
  signIn()
  const { ctrl, show } = openScreen(nearbyTowerCtrl)
  await settled()
  // The user moves while the screen is already open; show() then stands for coming back to it, and
  // the new request must carry the new latitude.
  client.fix = { ...client.fix, latitude: 36.67, longitude: 117.06 }
  await settled(show())
  expect(ctrl.list.rows.length).toBeGreaterThan(0)
  expect(asked('GET /xunshi/chooseTowerForIndex')).toMatchObject({ latitudeBaidu: '36.67' })
})

// Outer spaces go, and a number after a gap becomes towerNo; spaces between other words stay part
// of the name.
test.each([
  ['泉东线  012', { towerName: '泉东线', towerNo: '012' }],
  [' 泉东线 ', { towerName: '泉东线' }],
  ['泉 东 线', { towerName: '泉 东 线' }],
  ['', { towerName: '' }],
])('the search "%s"', (text, params) => expect(towerSearch(text)).toEqual(params))

test('a tower with a recorded track can be reached by it', async () => {
  signIn()
  const tower = { towerName: 'A', distance: '1米', latitudeBaidu: '36.6', longitudeBaidu: '117.1' }
  // The one placemark, though empty, stands for the recorded track that the choice in the sheet
  // depends on.
  answer('GET /bas/towerDaohang', () => ({ status: '0', t: [{ ...tower, basCMapPlacemarkList: [{}] }] }))
  const ctrl = await opened(towerlistCtrl)
  expect(asked('GET /bas/towerDaohang')).toEqual({ towerName: '', longitudeBaidu: '117.05', latitudeBaidu: '36.66' })
  await settled(ctrl.open(ctrl.list.rows[0]))
  await tapSheet('特殊轨迹导航')
  expect(shownScreen()?.name).toBe('guijishow')
  expect(shownScreen()?.params.root_guijiTower).toMatchObject(tower)
})
