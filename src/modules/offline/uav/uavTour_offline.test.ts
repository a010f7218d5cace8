import { expect, test, vi } from 'vitest'
import { context } from '@/core/context'
import { qavdb, uavdb } from '@/core/database'
import { feedback } from '@/core/feedback'
import { locals, setting } from '@/core/locals'
import { goto, resumes } from '@/core/screens'
import { type LocalTower, towers } from '@/domain/local/towers'
import { phone } from '@/plugins/phone'
import { client, openScreen, question, signIn, toasts } from '../../../../test/client'
import { download } from '../../../../test/downloads'
import { tapButton } from '../../../../test/lists'
import { uavTour_offlineCtrl } from './uavTour_offline'

const lists = ['zxPart', 'zlPart', 'zlPart_nz', 'jlPart', 'jlPart_nz', 'part_tt']
const machine = { code: 'M300', config: { speed: 5 }, partAll: Object.fromEntries(lists.map(name => [name, [name]])) }
const degree = 111_319.5
/** A tower so many metres north of the phone. */
const tower = (id: string, metres: number, more: Partial<LocalTower> = {}) => ({
  id,
  latitude_gps: String(36.66 + metres / degree),
  longitude_gps: '117.05',
  ...more,
})
async function open(stored: Partial<LocalTower>[], item = '1', parameters: object | null = machine) {
  signIn()
  locals.setObject('machineParams_uav' as never, { value: parameters } as never)
  await qavdb.transaction([towers.insert(stored.map(one => ({ company_id: context.user.companyId, ...one })))])
  goto('uavTour_offline', { item })
  const { ctrl: screen } = openScreen(() => uavTour_offlineCtrl({ item }))
  await vi.waitFor(() => expect(screen.list.loading).toBe(false))
  return {
    screen,
    ticks: screen.ticks!,
    tap: (id: string) => screen.ticks!.tap(screen.rows.find(row => row.id === id)!),
    chosen: () => screen.ticks!.chosen.map(row => row.id),
    start: () => tapButton(screen.tickActions(), '开始巡视'),
  }
}
const flights = () =>
  client.native.filter(([, , args]) => args[0] === '22').map(([, , args]) => JSON.parse(args[1] as string))

test("the company's nearest hundred are listed, each once, without asking a server", async () => {
  const row = Array.from({ length: 700 }, (_, at) => tower(`t${700 - at}`, (700 - at) * 300))
  // 280 m to the east, which is more degrees than the 300 m to the north
  const east = tower('east', 0, { longitude_gps: '117.05314' })
  const { screen } = await open([...row, east, tower('t2', 600), tower('foreign', 1, { company_id: 'other' })])
  expect(screen.rows.map(({ id }) => id)).toEqual(['east', ...Array.from({ length: 99 }, (_, at) => `t${at + 1}`)])
  expect(client.requests).toEqual([])
})

test('a tower without coordinates comes last; a pull measures anew', async () => {
  const { screen, tap, chosen } = await open([{ id: 'nowhere' }, tower('far', 100.5), tower('near', 99.9)])
  const shown = () => screen.rows.map(row => `${row.id} ${screen.look(row).right}`)
  expect(shown()).toEqual(['near 100米以内', 'far 200米以内', 'nowhere 20公里以外'])
  tap('near')
  client.fix.latitude += 115 / degree
  await screen.pull()
  expect(shown().slice(0, 2)).toEqual(['far 20米以内', 'near 20米以内'])
  expect(chosen()).toEqual([])

  phone.fix = () => Promise.reject(new Error('no satellites'))
  await screen.pull().catch(() => {})
  expect({ shown: shown(), question: question()?.text }).toEqual({ shown: [], question: 'no satellites' })
})

test('who has driven on and has no position is offered none of the towers near his last site', async () => {
  const { screen } = await open([tower('near', 99.9)])
  phone.fix = () => Promise.reject(new Error('no satellites'))
  resumes.tell(20 * 60_000)
  await vi.waitFor(() => expect(screen.list.loading).toBe(false))
  expect({ rows: screen.rows, failed: screen.list.failed, question: question() }).toEqual({ rows: [], failed: true })
})

test('the circuits of one tower are ticked and unticked together', async () => {
  const { tap, chosen } = await open([
    tower('b', 20, { ttshIds: 'a,c' }),
    tower('a', 30, { ttshIds: 'b,unlisted' }),
    tower('x', 40, { ttshIds: 'aa' }),
  ])
  tap('x')
  expect(toasts()).toEqual([])
  tap('a')
  expect(chosen()).toEqual(['b', 'a', 'x'])
  expect(toasts()).toEqual(['已同步选择了同塔多回杆塔...'])
  tap('b')
  expect({ chosen: chosen(), toast: toasts().at(-1) }).toEqual({ chosen: ['x'], toast: '已同步取消了同塔多回杆塔...' })
})

test.each([
  ['1', { voltage_grade: '800kV', towerProp: '2' }, ['zlPart_nz'], undefined],
  ['1', { voltage_grade: '510kV', towerProp: '1' }, ['zlPart'], undefined],
  ['1', { voltage_grade: '500kV', towerProp: '2' }, ['jlPart_nz'], undefined],
  ['1', { voltage_grade: '220kV', ttshFlag: '1' }, ['jlPart'], ['part_tt']],
  ['2', { voltage_grade: '1100kV', towerProp: '2', ttshFlag: '1' }, ['zxPart'], ['part_tt']],
])('in patrol %s, %j is flown by %j', async (major, kind, opParts, opParts_tt) => {
  const { tap, start } = await open([tower('a', 10, kind)], major)
  tap('a')
  await start()
  const [flown] = flights()[0].towers
  expect(flown.opParts).toEqual(opParts)
  expect(flown.opParts_tt).toEqual(opParts_tt)
  expect(flown.major).toBe(major)
})

test("a grade that is stored by its code is known by its name, as is the line's current", async () => {
  signIn()
  client.world.dictionaries.VOLTAGE_GRADE.push({ value: '87', label: '800kV' })
  await download.baseData()
  const { tap, start } = await open([tower('a', 10, { voltage_grade: '87' })])
  tap('a')
  await start()
  expect(flights()[0].towers).toMatchObject([{ voltageGrade: '800kV', opParts: ['zlPart'] }])
})

test('the flight app gets the machine with the towers, and the ticks are gone at once', async () => {
  client.script['22'] = () => new Promise(() => {})
  const { ticks, tap, start } = await open([tower('a', 0, { order_num: 7, tower_no: '7' }), tower('b', 50)], '2')
  ticks.tapAll()
  await start()
  expect(flights()[0]).toMatchObject({ ...machine, type: 1, config: { speed: 5, major: '2' }, towers: [{}, {}] })
  expect(flights()[0].towers[0]).toEqual({
    id: 'a',
    line_id: null,
    tower_name: null,
    line_name: null,
    longitude_gps: '117.05',
    latitude_gps: '36.66',
    order_num: 7,
    voltageGrade: null,
    towerProp: null,
    ttshFlag: null,
    ttshIds: null,
    auto_flight: '0',
    opParts: ['zxPart'],
    major: '2',
    offlineFlag: 1,
  })
  expect(ticks.all).toBe(false)
  expect(setting('machineParams_uav')).toEqual(machine)
  void start()
  expect(flights()).toHaveLength(1)
  expect(feedback.overlays.at(-1)?.text).toBe('请选择巡视杆塔...')

  ticks.tapAll()
  tap('b')
  expect(ticks.all).toBe(true)
  await start()
  expect(flights()[1].towers).toMatchObject([{ id: 'a', altitude: 45, order_num: '7', ttshIds: '' }])
  ticks.tapAll()
  tap('b')
  ticks.tapAll()
  expect(ticks).toMatchObject({ all: false, chosen: [] })
})

test("what is flown is the pilot's own, also with parameters that another user has fetched", async () => {
  const { tap, start } = await open([tower('a', 10)], '1', { ...machine, userInfo: { id: 'another', name: '别人' } })
  tap('a')
  await start()
  expect(flights()[0].userInfo).toMatchObject({ id: context.user.id, name: context.user.empName })
})

test('without the parameters the towers are listed, and nothing is flown', async () => {
  const { tap, start } = await open([tower('a', 10)], '1', null)
  expect(question()?.text).toMatch(/^无人机巡视所需配置信息未加载好/)
  tap('a')
  await start()
  expect({ flights: flights(), toasts: toasts() }).toEqual({ flights: [], toasts: [] })
})

test('an older table of flights gets the column it lacks; without towers no position is asked for', async () => {
  await uavdb.run('DROP TABLE IF EXISTS olvu_flight_op')
  await uavdb.run('CREATE TABLE olvu_flight_op (ID text, ttshFlag text)')
  phone.fix = vi.fn()
  await open([])
  await vi.waitFor(() => uavdb.all('SELECT ttshFlag, ttshIds FROM olvu_flight_op'))
  expect(phone.fix).not.toHaveBeenCalled()
})
