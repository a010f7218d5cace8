/*
 * Tests the lists of towers near the pilot at controller level, without a browser. `open` signs
 * in, sets the server's answers and opens a controller; `tick` chooses rows, `tapButton` starts a
 * flight, and `handed` shows what the flight app was given. The cases cover the choice of parts,
 * paging, the change between the two kinds of patrol, towers with several circuits and the pilot's
 * position.
 */
import { expect, test } from 'vitest'
import { setting } from '@/core/locals'
import { resumes } from '@/core/screens'
import type { ListScreen } from '@/kit/list/listScreen'
import { answer, asked, askedAll, client, opened, settled, signIn, silence } from '../../../../test/client'
import { goNear, handed } from '../../../../test/flights'
import { tapButton } from '../../../../test/lists'
import type { RoutedTower } from '../requests'
import { autoPointFlightCtrl, uavTourCtrl } from './nearTowers'

const byHand = 'GET /machine/chooseTowerForWurenji'
const onRoutes = 'GET /autoFlight/getPointFlightTower'
const groups = 'zxPart zldhzxPart zldhnzPart jldhzxPart jldhnzPart jlshzxPart jlshnzxPart part_tt zlPart_nz jlPart'

/**
 * Without `towers` the client's usual answers stay in force, which give a list of more than one
 * page.
 */
async function open(ctrl: () => ListScreen<RoutedTower>, towers?: RoutedTower[]) {
  signIn('chenfei')
  // Each group's value is its own name, so `opParts` in a handed tower tells which group was
  // picked.
  const partAll = Object.fromEntries(groups.split(' ').map(group => [group, group]))
  for (const path of ['machine', 'autoFlight'])
    answer(`GET /${path}/getMachine`, () => ({ t: { config: {}, partAll } }))
  if (towers) for (const key of [byHand, onRoutes]) answer(key, () => ({ t: towers }))
  const screen = await opened(ctrl)
  return screen
}
const tick = (screen: ListScreen<RoutedTower>, ...places: number[]) =>
  places.forEach(at => screen.ticks!.tap(screen.rows[at]))

// A patrol of kind 2 flies `zxPart` whatever the tower. For kind 1, voltage and structure decide:
// 500kV with structure 2 gives `jldhnzPart`. Of these rows only the 220kV towers, which carry
// several circuits, add `part_tt`.
test.each([
  ['2', '800kV', '1', '2', 'zxPart', undefined],
  ['1', '800kV', '1', '2', 'zldhnzPart', undefined],
  ['1', '510kV', '0', '1', 'zldhzxPart', undefined],
  ['1', '220kV', '1', '2', 'jlshnzxPart', 'part_tt'],
  ['1', '220kV', '1', '1', 'jlshzxPart', 'part_tt'],
  ['1', '500kV', '0', '2', 'jldhnzPart', undefined],
  ['1', '500kV', '0', '1', 'jldhzxPart', undefined],
])(
  'patrol %s at %s, circuits %s, structure %s flies %s',
  async (major, voltageGrade, ttshFlag, towerProp, opParts, opParts_tt) => {
    const screen = await open(() => uavTourCtrl({ item: major }), [{ id: 't', voltageGrade, ttshFlag, towerProp }])
    tick(screen, 0)
    await tapButton(screen.tickActions(), '开始巡视')
    const [tower] = handed('22')!.towers as Record<string, unknown>[]
    expect(tower).toMatchObject({ opParts, major, altitude: 45 })
    expect(tower.opParts_tt).toBe(opParts_tt)
    // Starting a flight clears the ticks, so the next one begins with an empty choice.
    expect(screen.ticks!.chosen).toEqual([])
  },
)

test('a further page keeps the ticks, and they fly in the order of the list', async () => {
  const screen = await open(() => uavTourCtrl({}))
  expect(asked(byHand)).toEqual({ currentPage: '1', longitudeBaidu: '117.05', latitudeBaidu: '36.66', major: '1' })
  // A page holds 12 rows: 11 is the last of the first page, and 20 exists only after `loadMore`.
  tick(screen, 11)
  await screen.list.loadMore()
  tick(screen, 20, 10)
  // Ticked as 11, 20, 10, but expected as 10, 11, 20.
  const ids = [10, 11, 20].map(at => screen.rows[at].id)
  await tapButton(screen.tickActions(), '开始巡视')
  expect(handed('22')!.towers).toMatchObject(ids.map(id => ({ id })))
  expect(setting('machineParams_uav')).toMatchObject({ type: 1, config: { major: '1' } })
  // The kept parameters must not carry the towers of one flight along.
  expect(setting('machineParams_uav')).not.toHaveProperty('towers')
})

test('the list itself leads to the other kind of patrol, and the flight app is told', async () => {
  const screen = await open(() => uavTourCtrl({}), [{ id: 't' }])
  await tapButton([screen.corner()!], '专项机巡')
  tick(screen, 0)
  await tapButton(screen.tickActions(), '开始巡视')
  expect(screen.title).toBe('专项机巡')
  expect(asked(byHand)!.major).toBe('2')
  expect(screen.corner()!.label).toBe('专业机巡')
  expect(handed('22')).toMatchObject({ config: { major: '2' }, towers: [{ major: '2', opParts: 'zxPart' }] })
})

test('parameters that come after the kind was changed do not serve the other one', async () => {
  // Only signs in and sets the answers; the screen under test is `late`.
  await open(() => uavTourCtrl({}), [{ id: 't' }])
  const machines = 'GET /machine/getMachine'
  const answered = client.answers[machines]
  let end = () => {}
  // Holds the answer back until `end()` is called, so the list opens while its parameters are
  // still on the way.
  answer(machines, (...call) => new Promise(resolve => (end = () => resolve(answered(...call)))))
  const late = await opened(() => uavTourCtrl({}))
  answer(machines, silence)
  await tapButton([late.corner()!], '专项机巡')
  // The parameters for kind 1 arrive when the list already shows kind 2. They are filed under the
  // kind they were asked for, so the retry still has to fetch those of kind 2.
  await settled(end())
  answer(machines, answered)
  await late.list.retry()
  tick(late, 0)
  await tapButton(late.tickActions(), '开始巡视')
  expect(handed('22')).toMatchObject({ config: { major: '2' }, towers: [{ major: '2' }] })
})

test('without parameters no tower is offered', async () => {
  signIn('chenfei')
  answer('GET /machine/getMachine', () => ({}))
  const ctrl = await opened(() => uavTourCtrl({}))
  expect(ctrl.list.failed).toBe(true)
  // The list is refused before it gets to ask for towers.
  expect(askedAll(byHand)).toEqual([])
})

test('a route flies the tapped circuit alone, a flight by hand both', async () => {
  const towers = [
    { id: 'a', ttshFlag: '1', ttshIds: 'b' },
    { id: 'b', ttshFlag: '1', ttshIds: 'a' },
    { id: 'c', voltageGrade: '800kV', towerProp: '2' },
  ]
  const screen = await open(() => autoPointFlightCtrl({ item: '2' }), towers)
  // the first circuit is ticked, and unticked again by the other
  tick(screen, 0, 1, 2, 1)
  await tapButton(screen.tickActions(), '更新航线')
  // The last tap on `b` ticks `a` as well, but only tapped towers are handed over, in the order of
  // the taps: `c`, then `b`.
  expect(handed('188DF')).toMatchObject({ towers: [towers[2], towers[1]], user: { id: 'u-chenfei' } })
  // the tap of an earlier choice is forgotten
  tick(screen, 0)
  await tapButton(screen.tickActions(), '自主飞行')
  expect(handed('33')!.towers).toEqual([towers[0]])

  await screen.show('2')
  tick(screen, 2, 1)
  await tapButton(screen.tickActions(), '手动飞行')
  const both = { opParts: 'jlPart', opParts_tt: 'part_tt', major: '3' }
  // By hand the ticked partner flies too, so tapping `c` and `b` hands over `a`, `b` and `c` in
  // list order.
  expect(handed('22')).toMatchObject({ config: { major: '2' }, towers: [both, both, { opParts: 'zlPart_nz' }] })
})

test('the towers around the pilot are those of where he is now, and no page leaves one out', async () => {
  goNear('l-qd-005')
  const screen = await open(() => uavTourCtrl({}))
  expect(screen.rows[0].id).toBe('l-qd-005')
  goNear('l-qd-030')
  await screen.list.loadMore()
  // The pilot has moved, yet page 2 is asked for from the position of page 1.
  expect(askedAll(byHand)[1].params.latitudeBaidu).toBe(askedAll(byHand)[0].params.latitudeBaidu)
  // Coming back to the app loads the list from page 1, where the position is taken anew.
  await settled(resumes.tell(3_600_000))
  expect(screen.rows[0].id).toBe('l-qd-030')
})
