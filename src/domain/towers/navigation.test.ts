/*
 * Runs the travel and map-opening functions of `navigation.ts` against a simulated client.
 * `answer` sets what a route returns, `asked` reads back the parameters that were sent, and
 * `client.native`, `toasts` and `shownScreen` show where a call ended. Answers are registered
 * before the call that needs them, and functions that wait for a sheet are started without `await`
 * so the test can tap it. Several expectations compare the outcome together with what must not
 * have happened, such as a phone command or a left-over overlay.
 */
import { beforeEach, expect, test } from 'vitest'
import {
  answer,
  asked,
  client,
  settled,
  sheet,
  shownScreen,
  signIn,
  silence,
  tapSheet,
  toasts,
} from '../../../test/client'
import { context } from '@/core/context'
import { feedback } from '@/core/feedback'
import { saveSetting } from '@/core/locals'
import {
  daohang,
  gotoNoHtml,
  gotoPositon,
  gotoPositon_shenji,
  gotoTdkh,
  gotoZYQD,
  isNativePage,
  travelSheet,
} from './navigation'

// Vitest runs a function that a hook returns as its teardown, so `void` keeps the result of
// `signIn` from being taken for one.
beforeEach(() => void signIn())

/**
 * Keeps only the argument list of each recorded call, without the undefined ones, so an
 * expectation need not list optional arguments that were left out.
 */
const native = () => client.native.map(([, , args]) => args.filter(arg => arg !== undefined))
const staff = [{ id: 'u-2' }]

test('hands the destination to the phone in the datum of its navigation', async () => {
  // The appended "1" tells converted from raw coordinates: 36.5 becomes 36.51, so handing on the
  // GPS values unconverted would fail the test.
  answer('GET /bas/changeGpsToBaidu', ({ wdgps, jdgps }) => ({ wdbaidu: `${wdgps}1`, jdbaidu: `${jdgps}1` }))
  await daohang('3', { wdgps: '36.5', jdgps: '117.5' }, '泉东线1号')
  expect([native(), context.isDaohang]).toEqual([[['3', '36.51,117.51', '泉东线1号']], true])
})

// The two cases stop at different checks: an empty conversion fails after the request, an empty
// place before it. `isDaohang` is set only behind both, so it must stay undefined.
test.each([
  ['a conversion that answers nothing', { wdgps: '36.5', jdgps: '117.5' }, '坐标转换失败，无法导航'],
  ['a tower without a place', {}, '目的地没有坐标，无法导航'],
])('%s leads nowhere, and says so', async (_case, place, text) => {
  answer('GET /bas/changeGpsToBaidu', () => ({}))
  await daohang('1', place, '泉东线1号')
  expect([native(), context.isDaohang, toasts()]).toEqual([[], undefined, [text]])
})

test('a recorded special track is a way of its own', async () => {
  const place = { wdgps: '36.5', jdgps: '117.5' }
  // Not awaited, because the promise settles only after a button is tapped. 骑行 has index 1 and so
  // becomes type "2"; the special track has index 3, past the three ways of travel.
  void travelSheet(place, '泉东线1号')
  expect(sheet()).toEqual(['驾车', '骑行', '步行'])
  await tapSheet('骑行')
  expect(native()[0].slice(0, 1)).toEqual(['2'])
  void travelSheet(place, '泉东线1号', { id: 't-1' })
  await tapSheet('特殊轨迹导航')
  expect([shownScreen()?.name, shownScreen()?.params.root_guijiTower]).toEqual(['guijishow', { id: 't-1' }])
})

// Only a stored `true` sends the flag. Otherwise it is undefined and must be missing from the
// request, not sent empty.
test.each([
  [true, { type: 'online', unitId: 'o-1', leaderGroupFlag: '1' }],
  [undefined, { type: 'online', unitId: 'o-1' }],
])('the position board opens around the user with the staff online; leading group: %s', async (leader, params) => {
  saveSetting('leader_group', leader)
  answer('GET /map/chooseuser', () => ({ t: staff }))
  await gotoPositon()
  expect(asked('GET /map/chooseuser')).toEqual(params)
  expect(shownScreen()).toMatchObject({
    name: 'position',
    params: {
      item: { position: { lontitude: '117.05', empName: '李伟', positionId: '16' }, towers: [], users: staff },
    },
  })
})

test('the provincial board asks for the whole province; without staff it is empty', async () => {
  signIn('gaolin')
  answer('GET /map/chooseuser', () => ({ status: '0' }))
  await gotoPositon_shenji()
  expect(asked('GET /map/chooseuser')).toEqual({ type: 'online', shenjiFlag: '1' })
  const { name, params } = shownScreen()!
  // The `in` test is stricter than comparing with undefined: the key itself must be gone from the
  // position.
  expect([name, params.item.users, 'positionId' in params.item.position]).toEqual(['position_shenji', [], false])
})

// The third case is a channel all the same, so the bottom menu stays hidden, while the missing
// sign point falls back to the user's own longitude, 117.05.
test.each([
  ['the bottom menu', [], '117.05', true, []],
  ['a channel', [{ signLng: '117.3', signLat: '36.7' }, [{ id: 'c-1' }]], '117.3', false, [{ id: 'c-1' }]],
  ['a channel without a sign point', [{}], '117.05', false, []],
] as const)('the channel map opened from %s', async (_case, args, longitudeBaidu, showBottom, tongdaoList) => {
  answer('GET /map/chooseSignTower', () => ({ t: [{ id: 't-1' }] }))
  await gotoTdkh(...(args as unknown as Parameters<typeof gotoTdkh>))
  expect(asked('GET /map/chooseSignTower')).toMatchObject({ longitudeBaidu, taskFlag: '1', tdkhFlag: '1' })
  expect(shownScreen()).toMatchObject({
    name: 'tongdaoXunshiMap',
    params: { item: { showBottom, tongdaoList, towers: [{ id: 't-1' }], users: [] } },
  })
})

test('a silent server uncovers the screen and opens nothing', async () => {
  answer('GET /map/chooseuser', silence)
  await expect(gotoPositon()).rejects.toThrow()
  // The staff is fetched before the screen opens, so a failure leaves no board behind, and `busy`
  // must have removed its overlay although the work threw.
  expect([feedback.overlays, shownScreen()]).toEqual([[], undefined])
})

test.each([
  ['op-1', { opId: 'op-1' }],
  [undefined, { opstatus: '-1' }],
])('the check-in from a map goes on with the open record %s', async (t, record) => {
  answer('POST /xunshi/getOpIdByTowerIdForZYXS', () => ({ t }))
  await gotoZYQD({ id: 't-1', towerName: '泉东线1号' })
  expect(asked('POST /xunshi/getOpIdByTowerIdForZYXS')).toEqual({ major: '2', id: 't-1', userid: 'u-liwei' })
  const tower = { id: 't-1', towerName: '泉东线1号', major: '2', taskFlag: 0, fromOthers: '1' }
  // The whole object is compared, so a record carries either `opId` or `opstatus`, not both.
  expect(shownScreen()).toEqual({ name: 'qianDao', params: { qianDaoTowerParams: { ...tower, ...record } } })
})

test('menus open pages of the shell by name, and no others', async () => {
  answer('GET /passageway/getConfigure', () => ({ t: { height: 30 } }))
  // "toString" exists on every plain object through its prototype. A simple lookup in the page
  // table would find and call it; the own-property check refuses it, which leaves three commands
  // for four names.
  for (const page of ['uavTongdao', 'uavDangerPoint', 'uavScreenView', 'toString']) await gotoNoHtml(page)
  await settled()
  expect(native().map(([command]) => command)).toEqual(['250', 'df66', 'luping88'])
  expect(JSON.parse(native()[0][1] as string)).toEqual({ height: 30, type: 3 })
  expect([isNativePage('uavTongdao'), isNativePage('toString')]).toEqual([true, false])
})
