/*
 * Runs the offline tower list and the position check against a simulated client, from the
 * downloaded plan to what is left in the phone's database. A test first prepares the plan while
 * there is a network, may then write flights as if they had been made while the client was closed,
 * and opens the screen last. The flight app is replaced by scripts under its command numbers,
 * which write flight records. Results are read from the rows, the counts per tab (0 unflown, 1
 * begun), the plan's `c_tower_num` and `status`, and the flights table.
 */
import { describe, expect, test } from 'vitest'
import { context } from '@/core/context'
import { qavdb } from '@/core/database'
import { setting } from '@/core/locals'
import { goto } from '@/core/screens'
import { flightParts, towerModels } from '@/domain/baseData/baseTables'
import { flights } from '@/domain/local/flights'
import { dayTasks, planTowers } from '@/domain/local/plans'
import { insertRoute } from '@/domain/local/routes'
import { towerChecks } from '@/domain/local/towerChecks'
import { logFlight } from '@/standins/flightLog'
import {
  client,
  openScreen,
  question,
  sheet,
  shownScreen,
  signIn,
  tapQuestion,
  tapSheet,
  toasts,
} from '../../../../test/client'
import { download } from '../../../../test/downloads'
import { handed, putFlights, reply } from '../../../../test/flights'
import { configure, north } from '../../../../test/offlineVisits'
import { listed, planOf, qd, start, tick, towerIds } from '../../../../test/planTowers'
import { offlineTourCtrl } from './offlineTour'
import { towerTypeKey } from './partModel'
import { uavProvinceJiaYanTowerOfflineCtrl } from './uavProvinceJiaYanTower_offline'

/**
 * The two circuits of one shared tower. They are separate entries of the plan, yet are chosen and
 * finished together.
 */
const pair = ['l-qd-005', 'l-tq-247']
/** Downloads a plan whose towers stand so many metres north of the phone, and cuts the network. */
async function downloaded(kind: 'city' | 'province', metres: Record<string, number>, config = {}) {
  signIn(kind === 'city' ? 'chenfei' : 'gaolin')
  if (kind === 'province') context.provincial = '1'
  // The plan and its towers must be complete in the simulated world before the download below, as
  // the phone works on its own copy from then on.
  planOf('dp-8', Object.keys(metres))
  for (const [id, away] of Object.entries(metres))
    Object.assign(client.world.tower(id)!, { latitudeGps: String(north(away)), longitudeGps: '117.05', towerProp: '1' })
  // Everything that needs the server has to end before the network is cut in the next statement.
  await Promise.all([configure(config), download.droneParameters(), download.dayPlan('dp-8')])
  client.network = 'none'
  // over an offline screen a position is had without the server
  goto('jxFlightTour_offline', { item: { id: 'dp-8' }, type: '3' })
  // Opening is left to the caller, so that a test can change the database first and see what the
  // list makes of it on opening.
  return () =>
    listed(openScreen(() => offlineTourCtrl({ item: { id: 'dp-8', typeStr: '特巡' }, type: '3', kind })).ctrl)
}
const open = async (...plan: Parameters<typeof downloaded>) => (await downloaded(...plan))()
/**
 * Towers stand at 100, 101, 102 metres and so on in the order given, so the order by distance is
 * known: `near('l-qd-001', ...pair)` puts `l-qd-005` at 101.
 */
const near = (...ids: string[]) => Object.fromEntries(ids.map((id, at) => [id, 100 + at]))
/** The flight app writes what it has flown. */
function flies(unfinished = false) {
  const conduct = { unfinished, leftOnDrone: false, withoutPart: false }
  // Command 22 is a launch by hand and writes flight type 1; command 33 is one on stored routes
  // and writes type 2. Continuing a tower later depends on this type.
  for (const [command, flightType] of [
    ['22', '1'],
    ['33', '2'],
  ] as const)
    client.script[command] = (text: string) => logFlight(JSON.parse(text), flightType, conduct, async () => new Blob())
}
const plan = () => dayTasks.one({ id: 'dp-8' })

// The key joins grade, current, circuits and structure: shared `1` gives `sh` and `0` gives `dh`,
// structure `2` gives `nz` and `1` gives `zx`. A grade without a template in the given list falls
// back to 220kV, as 510kV does. The signed grade ±800kV is recognised just when poles are read;
// otherwise it ends as `220kV-jl`.
test.each([
  ['800kV', '1', '2', false, '±800kV-zl-sh-nz'],
  ['510kV', '0', '1', false, '220kV-zl-dh-zx'],
  ['±800kV', '1', '2', true, '±800kV-zl-sh-nz'],
  ['±800kV', '1', '2', false, '220kV-jl-sh-nz'],
  ['750kV', '0', '1', true, '750kV-jl-dh-zx'],
])(
  'the template of %s (shared %s, structure %s, poles read %s) is %s',
  (voltageGrade, ttshFlag, towerProp, poles, key) => {
    expect(towerTypeKey({ voltageGrade, ttshFlag, towerProp }, ['±800kV-zl-sh-nz', '750kV-jl-dh-zx'], poles)).toBe(key)
  },
)

describe('the list', () => {
  test('finds the near towers however far along the line, and pages all of them in their order', async () => {
    const line = qd(...Array.from({ length: 12 }, (_, at) => 10 + at))
    // Ten of the twelve towers are 9000 m away and fall outside the distance set at first. The two
    // near ones are the last of the line, so a filter applied after paging by ten would miss them.
    const metres = { ...Object.fromEntries(line.map(id => [id, 9000])), 'l-qd-020': 2500, 'l-qd-021': 40 }
    const screen = await open('province', metres, { uavXunShiTowerDistance: '2000' })
    expect(screen.rows.map(row => [row.towerId, row.distance])).toEqual([
      ['l-qd-021', '50米内'],
      ['l-qd-020', '5公里内'],
    ])
    // At 2500 m this tower is listed but beyond the configured 2000 m, so the tick is refused and
    // nothing is chosen.
    tick(screen, 'l-qd-020')
    expect(screen.counts).toEqual({ 0: 2, 1: 0 })
    expect(screen.ticks!.chosen).toEqual([])
    expect(toasts()).toEqual(['您距离该杆塔超过限制距离,不能选择!'])

    void screen.corner()!.tap()
    expect(sheet()).toEqual(['3公里以内', '5公里以内', '10公里以内', '15公里以内', '全部'])
    await tapSheet('全部')
    expect((await listed(screen)).rows).toHaveLength(10)
    // `l-qd-020` is the eleventh of twelve in line order and a page holds ten, so it can be ticked
    // only after the second page is loaded. With all towers listed, the limit that refused it
    // before no longer does.
    await screen.list.loadMore()
    tick(screen, 'l-qd-020')
    expect(towerIds(screen.rows)).toEqual(line)
    expect(screen.counts[0]).toBe(12)
    expect(screen.ticks!.chosen).toHaveLength(1)
  })

  test('follows the flights by hand that it has not seen end, also with signal, in the user’s own copy of the plan', async () => {
    const show = await downloaded('city', near(...qd(1, 2, 3, 4)), { uavXunShiTowerDistance: '10' })
    // Has the same id and plan as the user's own entry for the first tower, but another `user_id`.
    // An update that goes by the id alone would change this copy too, which the check of its
    // status below would show.
    await qavdb.transaction([
      planTowers.insert({ id: 'p-l-qd-001', day_task_id: 'dp-8', user_id: 'other', status: '0' }),
    ])
    const of = (order: number) => ({ id: `f${order}`, dayTaskTowerId: `p-${qd(order)}`, spare_tab1: '1' })
    await putFlights(of(1), { ...of(2), opstatus: '1' }, { ...of(2), id: 'later' }, { ...of(3), spare_tab1: undefined })
    const screen = await show()
    expect(towerIds(screen.rows)).toEqual(qd(4))
    // Four towers split into one unflown, one begun and two finished; the finished ones appear
    // under neither tab and make up `c_tower_num`.
    expect(screen.counts).toEqual({ 0: 1, 1: 1 })
    expect(await plan()).toMatchObject({ c_tower_num: 2, status: '0' })
    expect(await planTowers.one({ user_id: 'other' })).toMatchObject({ status: '0' })
    // The towers stand 100 m and more away and the setting says 10 m, but the city edition has no
    // limit, and no position check among its actions either.
    expect(screen.rows[0].isExceed).toBeUndefined()
    expect(screen.actions(screen.rows[0])).toEqual([])
  })

  test('does not offer a tower again whose route was flown while the client was closed', async () => {
    const show = await downloaded('province', near(...qd(1, 2, 3), ...pair))
    const of = (order: number) => ({ id: `f${order}`, dayTaskTowerId: `p-${qd(order)}`, spare_tab1: '1' })
    // A route that was broken off, followed by a finished flight by hand: the finished record
    // decides, so the second tower is not offered again.
    const brokenOff = { ...of(2), id: 'route', flightType: '2', opstatus: '1' }
    // The flight of `l-qd-005` is filed without `ttshIds`, and both circuits stay on offer. With
    // them, one record is enough to close the pair, as the tests on shared routes show.
    await putFlights({ ...of(1), flightType: '2' }, brokenOff, of(2), { ...of(5), flightType: '2' })
    const screen = await show()
    expect(towerIds(screen.rows)).toEqual([...qd(3), ...pair])
    expect(screen.counts).toEqual({ 0: 3, 1: 0 })
  })
})

describe('a launch', () => {
  test('by hand carries the templates’ parts for both circuits, and the last tower finishes the plan', async () => {
    const screen = await open('city', near('l-qd-001', ...pair))
    await qavdb.transaction([
      flightParts.update({ ID: '4' }, { PART_NAME: ' 左相' }),
      flightParts.update({ ID: '3' }, { PART_NAME: '塔左' }),
    ])
    flies()
    // Ticking one circuit brings its partner along, so two ticks hand over three towers, with the
    // partner right behind the circuit that was ticked.
    tick(screen, 'l-tq-247', 'l-qd-001')
    await start(screen, '手动飞行')
    const machine = handed('22')!
    expect(machine).toMatchObject({
      type: 2,
      config: { offlineFlag: 1, major: '3', patrolTypeStatus: '3', optype: '3' },
    })
    expect(towerIds(machine.towers)).toEqual(['l-tq-247', 'l-qd-005', 'l-qd-001'])
    const [shared, , single] = machine.towers as { opParts: { types?: string }[]; opParts_tt?: object[] }[]
    // only a part whose name begins with its side has one
    expect(shared.opParts.map(part => part.types)).toEqual([undefined, undefined, undefined, '1', '1', '2'])
    expect(shared.opParts_tt).toHaveLength(6)
    expect(single.opParts_tt).toBeUndefined()
    // The label begins with a side, but this tower has a single circuit, so the part gets no
    // `types`.
    expect(single.opParts[4]).toEqual({ value: '5', label: '左侧地线挂点', sort: 5 })
    // The offline flag belongs to this launch alone. Left in the stored parameters, it would be
    // read by later launches as well.
    expect(setting('machineParams_uav')!.config!.offlineFlag).toBeUndefined()
    expect(screen.rows).toEqual([])
    // not that there is none in this distance
    expect(screen.empty).toContain('已全部巡视')
    expect(await plan()).toMatchObject({ c_tower_num: 3, status: '2' })
  })

  test.each(['220kV-jl-sh-zx', 'sh_tt_parts'])('without the template %s nothing is flown', async TOWER_TYPE => {
    const screen = await open('province', near('l-qd-001', ...pair))
    await qavdb.transaction([towerModels.remove({ TOWER_TYPE })])
    tick(screen, 'l-qd-001', 'l-qd-005')
    // One missing template stops the whole launch: neither of the chosen towers is handed over,
    // and the question names the template.
    await start(screen, '手动飞行')
    expect(question()!.text).toContain(TOWER_TYPE)
    expect(handed('22')).toBeUndefined()
  })

  test('on routes takes the latest one, and goes on as it was begun', async () => {
    const show = await downloaded('province', near('l-qd-001', ...pair))
    // Given in the order 2, 1 on purpose: the points must reach the flight app sorted by
    // `pointOrder`, hence the reversed list in the expectation.
    const pointList = [2, 1].map(pointOrder => ({ pointOrder, partRuleName: `新${pointOrder}` }))
    await qavdb.transaction(insertRoute('dp-8', { dayTowerId: 'p-l-tq-247', uploadDateStr: '2025-01-01', pointList }))
    const screen = await show()
    flies(true)
    // The route is stored under the partner `l-tq-247`, so that entry is handed over although
    // `l-qd-005` was ticked, and just once for both circuits.
    tick(screen, 'l-qd-005')
    await start(screen, '自主飞行')
    expect(handed('33')!.towers).toMatchObject([{ towerId: 'l-tq-247', pointList: pointList.toReversed() }])
    tick(screen, 'l-qd-001')
    await start(screen, '手动飞行')

    await screen.show('1')
    tick(screen, 'l-qd-001', 'l-qd-005')
    await start(screen, '继续巡视')
    expect(await tapQuestion('确定')).toBe('手动和自主不能同时巡视！')
    flies()
    // The refused launch has left its ticks in place, so this second tick takes `l-qd-001` away
    // again. The pair goes on alone and is finished, which makes `c_tower_num` 2 and leaves
    // `l-qd-001` begun.
    tick(screen, 'l-qd-001')
    await start(screen, '继续巡视')
    expect(towerIds(screen.rows)).toEqual(qd(1))
    expect((await plan())!.c_tower_num).toBe(2)
    expect(await flights.count()).toBe(3)
  })
})

describe('one route over both circuits', () => {
  const [own, other] = pair
  const onRoute = { dayTaskId: 'dp-8', flightType: '2', spare_tab1: '1', ttshFlag: '1' }
  // `tower` is the circuit that the record names, `of` the plan entry under which it is filed.
  // They differ when both records are filed under the entry that was handed over.
  const row = (tower: string, of: string) => ({ id: `f-${tower}`, opobjid: tower, dayTaskTowerId: `p-${of}` })
  test.each([
    ['a record for each', [row(own, own), row(other, other)]],
    ['both under the entry that was handed over', [row(own, other), row(other, other)]],
    ['one record', [row(other, other)]],
  ])('ends the plan, filed as %s', async (_case, records) => {
    const show = await downloaded('province', near(...pair))
    const route = { dayTowerId: `p-${other}`, uploadDateStr: '2025-01-01', pointList: [{ pointOrder: 1 }] }
    await qavdb.transaction(insertRoute('dp-8', route))
    const screen = await show()
    client.script['33'] = () => putFlights(...records.map(one => ({ ...one, ...onRoute, ttshIds: pair.join() })))
    tick(screen, own)
    await start(screen, '自主飞行')
    expect(screen.rows).toEqual([])
    expect(await plan()).toMatchObject({ c_tower_num: 2, status: '2' })
  })
  test.each([
    ['a record for each', [row(own, own), row(other, other)]],
    ['one record', [row(other, other)]],
  ])('ends the plan also when the client was closed meanwhile, filed as %s', async (_case, records) => {
    const show = await downloaded('province', near(...pair))
    // Nothing is launched here: opening the list has to find these flights and close both circuits
    // by itself.
    await putFlights(...records.map(one => ({ ...one, ...onRoute, ttshIds: pair.join() })))
    expect((await show()).rows).toEqual([])
    expect(await plan()).toMatchObject({ c_tower_num: 2, status: '2' })
  })
  // No flight is written during this launch. The old record was already finished when the launch
  // began, so its id is among `finishedBefore` and must not pass for a result of this one.
  test('closes neither circuit when it is to be flown again and was not', async () => {
    const show = await downloaded('province', near(...pair))
    const route = { dayTowerId: `p-${other}`, uploadDateStr: '2025-01-01', pointList: [{ pointOrder: 1 }] }
    await qavdb.transaction(insertRoute('dp-8', route))
    // the record of one circuit has been deleted, which opens its plan again
    await putFlights({ ...row(other, other), ...onRoute, ttshIds: pair.join() })
    await qavdb.transaction([dayTasks.update({ id: 'dp-8' }, { status: '1' })])
    const screen = await show()
    tick(screen, own)
    await start(screen, '自主飞行')
    expect(towerIds(screen.rows)).toEqual(pair)
    expect(handed('33')!.towers).toHaveLength(1)
  })
  test('stays begun when the pilot turns back once more, whatever one circuit has from before', async () => {
    const show = await downloaded('province', near(...pair))
    const route = { dayTowerId: `p-${other}`, uploadDateStr: '2025-01-01', pointList: [{ pointOrder: 1 }] }
    await qavdb.transaction(insertRoute('dp-8', route))
    const shared = { ...onRoute, ttshIds: pair.join() }
    const again = pair.map(id => ({ ...row(id, id), ...shared, id: `again-${id}`, opstatus: '1' }))
    await putFlights({ ...row(other, other), ...shared }, ...again)
    // Marks both circuits as begun, which puts them under tab 1, where they can be continued.
    await qavdb.transaction([planTowers.update({ day_task_id: 'dp-8' }, { status: '1' })])
    const screen = await show()
    await screen.show('1')
    tick(screen, own)
    await start(screen, '继续巡视')
    expect(handed('33')!.towers).toHaveLength(1)
    // The finished record from before must not end the two newer ones: they stay unfinished, and
    // both circuits stay begun.
    expect(await flights.count({ opstatus: '1' })).toBe(2)
    expect(towerIds(screen.rows)).toEqual(pair)
  })
})

describe('a tower that was begun', () => {
  // Without an `opuserid` the record belongs to `u-chenfei`, while the province's tests are signed
  // in as `u-gaolin`. A test that needs the pilot's own record must name him.
  const begun = { id: 'old', opobjid: 'l-qd-001', dayTaskId: 'dp-8', dayTaskTowerId: 'p-l-qd-001', spare_tab1: '1' }
  test('on a route goes on with its record', async () => {
    const show = await downloaded('province', near('l-qd-001'))
    const screen = await show()
    flies(true)
    tick(screen, 'l-qd-001')
    await start(screen, '自主飞行')
    await screen.show('1')
    flies()
    tick(screen, 'l-qd-001')
    await start(screen, '继续巡视')
    const [record, ...more] = await flights.all()
    // The launch passes the id of the unfinished record as `opid`, so the flight app completes
    // that record: there is still just one, now with status 2.
    expect(handed('33')!.towers).toMatchObject([{ opid: record.id }])
    expect(more).toEqual([])
    expect(record.opstatus).toBe('2')
    expect((await plan())!.status).toBe('2')
  })
  test('on a route that cannot be flown to its end is done by hand', async () => {
    const screen = await open('province', near('l-qd-001'))
    flies(true)
    tick(screen, 'l-qd-001')
    await start(screen, '自主飞行')
    await screen.show('1')
    flies()
    tick(screen, 'l-qd-001')
    await start(screen, '手动飞行')
    expect(screen.rows).toEqual([])
    expect(await plan()).toMatchObject({ status: '2' })
    // The finished flight by hand also ends the record of the route that was broken off; otherwise
    // it would still count as unfinished.
    expect(await flights.count({ opstatus: '1' })).toBe(0)
  })
  test.each([
    ["ends the pilot's own", 'u-gaolin', 0],
    ["leaves a colleague's as it is", 'u-chenfei', 1],
  ])('by hand is done when the flight app has written a second record, which %s', async (_case, opuserid, left) => {
    const show = await downloaded('province', near('l-qd-001'))
    await putFlights({ ...begun, opuserid, opstatus: '1' })
    const screen = await show()
    await screen.show('1')
    // Writes a record of its own instead of completing `old`. The tower is finished in both cases,
    // but `old` is ended only if it is the same pilot's.
    client.script['22'] = () => putFlights({ ...begun, opuserid: 'u-gaolin', id: 'new' })
    tick(screen, 'l-qd-001')
    await start(screen, '继续巡视')
    expect(screen.rows).toEqual([])
    expect(await plan()).toMatchObject({ c_tower_num: 1, status: '2' })
    expect(await flights.count({ opstatus: '1' })).toBe(left)
  })
  // The colleague's record still decides that the tower is continued on its route, as the pilot
  // has none of his own. It is not passed on as unfinished, so no `opid` is handed over and a
  // second record arises.
  test('by a colleague on a route is flown anew, in the name of who flies it', async () => {
    const show = await downloaded('province', near('l-qd-001'))
    await putFlights({ ...begun, flightType: '2', opstatus: '1' })
    const screen = await show()
    await screen.show('1')
    flies()
    tick(screen, 'l-qd-001')
    await start(screen, '继续巡视')
    expect(await flights.all()).toMatchObject([
      { opuserid: 'u-chenfei', opstatus: '1' },
      { opuserid: 'u-gaolin', opstatus: '2' },
    ])
    expect(await plan()).toMatchObject({ status: '2' })
  })
  test('is done, too, when the client was closed while the second record was flown', async () => {
    const show = await downloaded('province', near('l-qd-001'))
    // Both records are by one pilot, so on opening the finished one ends the other and completes
    // the tower.
    await putFlights({ ...begun, opstatus: '1' }, { ...begun, id: 'new' })
    await show()
    expect(await plan()).toMatchObject({ c_tower_num: 1, status: '2' })
    expect(await flights.count({ opstatus: '1' })).toBe(0)
  })
})

describe('a check of a tower’s position', () => {
  async function measured() {
    const screen = await open('province', near('l-qd-001', ...pair))
    // The tap asks a question, so the answer has to run beside it. Row 1 is `l-qd-005`, the second
    // nearest at 101 m, and the check screen then gets the item that the tap has passed on.
    await Promise.all([screen.actions(screen.rows[1])[0].tap(), reply('是')])
    const check = openScreen(() => uavProvinceJiaYanTowerOfflineCtrl({ item: shownScreen()!.params.item })).ctrl
    await check.getDingWei()
    return { screen, check }
  }

  test('waits on the phone, and moves both circuits', async () => {
    const { screen, check } = await measured()
    await check.submitTower()
    // A single check waits for the shared tower, with the old position, the measured one and the
    // 101 m between them.
    expect(await towerChecks.all()).toMatchObject([
      { tower_id: 'l-qd-005', latitude_gps: String(north(101)), now_latitude_gps: '36.66', distance: '101.00' },
    ])
    // Both circuits have moved to the phone's position and now come before `l-qd-001`, which still
    // stands at 100 m.
    await screen.list.renew()
    expect(screen.rows.map(row => [row.towerId, Math.round(row.distanceNum!)])).toEqual([
      ['l-qd-005', 0],
      ['l-tq-247', 0],
      ['l-qd-001', 100],
    ])
  })

  test('is not queued when its tower cannot be moved', async () => {
    const { check } = await measured()
    // Makes each update of the plan's towers fail, to show that the check is stored only together
    // with the move: a tower left in place must leave no check waiting.
    await qavdb.run(`CREATE TRIGGER stuck BEFORE UPDATE ON WH_TASK_DAY_TOWERS BEGIN SELECT RAISE(ABORT, 'stuck'); END`)
    await check.submitTower()
    expect(toasts()).toEqual([expect.stringMatching(/^SELECT error: .*stuck/)])
    expect(await towerChecks.count()).toBe(0)
  })
})
