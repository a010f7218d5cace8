import { beforeEach, expect, test, vi } from 'vitest'
import {
  answer,
  asked,
  askedAll,
  opened,
  question,
  settled,
  shownScreen,
  signIn,
  toasts,
} from '../../../../test/client'
import { context } from '@/core/context'
import { feedback } from '@/core/feedback'
import { gotoPositon_shenji } from '@/domain/towers/navigation'
import { staffKinds } from '@/domain/maps/staff'
import type { FieldMap } from '@/kit/map/map'
import { type CityChoice, position_shenjiCtrl } from './position_shenji'
import type { BoardItem } from './staff'

beforeEach(() => void signIn('gaolin'))

async function openBoard() {
  await gotoPositon_shenji()
  const ctrl = await opened(() => position_shenjiCtrl(shownScreen()!.params as { item: BoardItem }))
  async function chooseCities(...ids: string[]) {
    await settled(ctrl.showCitysSelect())
    const popup = feedback.popups.at(-1)!
    for (const city of popup.props.citys as CityChoice[]) city.selected = ids.includes(city.id)
    await settled(popup.done(true))
  }
  return { ctrl, map: ctrl.map, chooseCities }
}
/** Who is seen on the map, by category. */
const names = (map: FieldMap) =>
  Object.fromEntries(
    Object.entries(staffKinds).map(([layer, category]) => [
      category,
      [...map.layer(layer).items.values()].flatMap(item => (item.hidden ? [] : item.label)),
    ]),
  )

test('chosen cities show their staff alone, the user not among them; none chosen changes nothing', async () => {
  const { ctrl, map, chooseCities } = await openBoard()
  expect(asked('GET /map/getUserPositonNums')).toEqual({ unitId: 'o-9', shenjiFlag: '1' })
  expect(names(map).专业.at(-1)).toBe('高琳')
  expect(asked('GET /map/getMapDangermark')).toBeUndefined()
  await chooseCities('c-0', 'c-2')
  expect(asked('GET /map/getUserPositonNums')).toEqual({ id: 'c-0,c-2,', shenjiFlag: '1' })
  expect(names(map)).toEqual({
    专业: ['林建军', '冯建军'],
    属地: ['林海涛', '冯海涛'],
    群众: ['林丽娟', '冯丽娟'],
  })
  expect(ctrl.userPositonNums).toEqual({ onlineNums: 6, offlineNums: 2 })
  await chooseCities()
  expect(toasts()).toEqual(['请选择至少一个地市'])
  expect(ctrl.userPositonNums.onlineNums).toBe(6)

  answer('GET /map/getUserPositonNums', () => ({ status: '1', flag: '查询失败' }))
  await chooseCities('c-1')
  expect(question()?.text).toBe('查询失败')
  expect(ctrl.userPositonNums).toEqual({ onlineNums: 3 })
  expect(askedAll('GET /bas/findCitysBySheng')).toHaveLength(1)
  await ctrl.getMyPosition()
  expect(names(map).专业).toContain('高琳')
})

test("the user's own mark lies among those of his category", async () => {
  context.user.positionId = '20'
  const { map } = await openBoard()
  expect(names(map).属地).toContain('高琳')
})

test.each([
  [null, 2],
  [[], 1],
])('the cities %j are asked for %i times in two openings', async (cities, times) => {
  answer('GET /bas/findCitysBySheng', () => cities)
  const { chooseCities } = await openBoard()
  for (const _ of [1, 2]) await chooseCities()
  expect(askedAll('GET /bas/findCitysBySheng')).toHaveLength(times)
})

test('two pans are one query, and the towers show above zoom 13', async () => {
  const { map } = await openBoard()
  vi.useFakeTimers()
  map.rested([117.06, 36.66], 13)
  await vi.advanceTimersByTimeAsync(400)
  expect(map.layer('towers').visible).toBe(false)
  map.rested([117.07, 36.66], 14)
  await vi.advanceTimersByTimeAsync(2000)
  expect(askedAll('GET /map/chooseSignTower').map(({ params }) => [params.longitudeBaidu, params.dragFlag])).toEqual([
    ['117.05', undefined],
    ['117.07', '1'],
  ])
  expect(map.layer('towers').visible).toBe(true)
})

test('a tower of three circuits: its links after the first, and a rule between the others', async () => {
  const { map } = await openBoard()
  const circuits = ['甲线', '乙线', '丙线'].map(lineName => ({ id: 'l-qd-001', towername: '1号', lineName }))
  answer('GET /bas/getTowerDataForMap', () => circuits)
  map.tapped(map.layer('towers').items.get('l-qd-001'))
  await settled()
  const { title, lines, links, below } = map.info!
  expect(title).toBe('杆塔信息')
  expect(lines![0]).toBe('所属线路:甲线')
  expect(lines![7]).toBe('高程:暂无数据')
  expect(links!.map(link => link.text)).toEqual(['开始巡视>>>', '杆塔导航>>>'])
  expect(below![0]).toEqual({ text: '同塔双回信息:', tone: 'bold' })
  expect(below![1]).toBe('所属线路:乙线')
  expect(below![15]).toEqual({ text: '所属线路:丙线', tone: 'ruled' })
  expect(below).toHaveLength(29)
  await links![0].go()
  expect(shownScreen()!.params.qianDaoTowerParams).toMatchObject({ id: 'l-qd-001', towerName: '1号' })
})

test('somebody found by name has his window open, which stays while his numbered way is played', async () => {
  const { ctrl, map } = await openBoard()
  void ctrl.getUserPosition()
  const { props, done } = feedback.popups.at(-1)!
  await settled(done(props.rows.filter((one: { empName: string }) => one.empName === '郑海涛')))
  expect(map.zoom).toBe(14)
  expect(map.info!.title).toBe('郑海涛')
  await map.info!.links![0].go()
  expect([...map.layer('track').items.values()].flatMap(item => item.label ?? [])).toEqual(['1', '2', '3'])
  expect(map.info).toBeDefined()
})
