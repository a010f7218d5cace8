/*
 * Opens the map part of a statistics screen against a simulated server and checks what it draws,
 * highlights and asks for. Each test goes through `open`, which waits until the first load has
 * settled, and then acts as a user would: it taps graphics, zooms, or picks a search result. The
 * results are read from the layers, `map.info`, the shared selection, the toasts and the recorded
 * requests.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { reactive } from 'vue'
import { feedback } from '@/core/feedback'
import {
  answer,
  asked,
  askedAll,
  client,
  openScreen,
  settled,
  shownScreen,
  signIn,
  toasts,
} from '../../../../test/client'
import { mapLineDetail, need_name_zoom, type Selection } from './mapLineDetail'

beforeEach(() => void signIn())

async function open(given: Selection) {
  // Panel and map share one selection, so the tests read `item` to see what `dinwei` wrote. Being
  // a copy, it leaves the given object unchanged.
  const item = reactive({ ...given })
  const reload = vi.fn()
  const { ctrl, leave } = openScreen(() => mapLineDetail(item, reload))
  await settled()
  const layer = (kind: string) => ctrl.map.layers.get(kind)!
  return { ...ctrl, item, reload, leave, layer }
}
const color = (item: unknown) => (item as { color: string }).color

test('a line is drawn with its 500 towers, framed, and shows them when one comes near', async () => {
  const { map, layer } = await open({ type: 'line', lineIds: 'l-tq,l-qd' })
  expect(asked('GET /bas/findLineByIds')).toMatchObject({ lineIds: 'l-tq,l-qd', userId: 'u-liwei' })
  expect(layer('line').items.size).toBe(2)
  expect(layer('tower').items.size).toBe(620)
  // Loading highlights the first id of the list, so `l-tq` has the highlight colour while `l-qd`
  // keeps that of its voltage grade.
  expect(color(layer('line').items.get('l-tq'))).toBe('rgb(20,179,224)')
  expect(color(layer('line').items.get('l-qd'))).not.toBe('rgb(20,179,224)')
  expect(map.center[1]).toBeCloseTo(36.67, 1)
  expect(layer('tower').visible).toBe(false)
  // The threshold itself counts as near: 15 shows the towers, 14 hides them again.
  map.rested(map.center, need_name_zoom)
  expect(layer('tower').visible).toBe(true)
  map.rested(map.center, need_name_zoom - 1)
  expect(layer('tower').visible).toBe(false)
})

test('a touched line flickers three times and gives way to the next', async () => {
  const { map, layer, leave } = await open({ type: 'line', lineIds: 'l-qd,l-ds' })
  vi.useFakeTimers()
  const touch = (id: string) => map.tapped(layer('line').items.get(id), [117.2, 36.6], layer('line'))
  const hidden = (id: string) => !!layer('line').items.get(id)!.hidden
  touch('l-ds')
  expect(map.info).toMatchObject({ title: '110kV东山线', at: [117.2, 36.6] })
  // The interval toggles every 300 ms. Toggles 1 to 6 alternate between hidden and visible, the
  // seventh only stops the interval, so the line ends visible and the eighth step changes nothing.
  const seen = Array.from({ length: 8 }, () => (vi.advanceTimersByTime(300), hidden('l-ds')))
  expect(seen).toEqual([true, false, true, false, true, false, false, false])
  touch('l-qd')
  // One step leaves `l-qd` hidden. Touching the next line at that moment must bring it back, in
  // the plain colour of grade 220.
  vi.advanceTimersByTime(300)
  touch('l-ds')
  expect(hidden('l-qd')).toBe(false)
  expect(color(layer('line').items.get('l-qd'))).toBe('#800080')
  // A tap beside all graphics closes the info but returns before the highlight is touched. The
  // flicker of `l-ds` is therefore still running, and leaving the screen has to stop it.
  map.tapped(undefined)
  expect(map.info).toBeUndefined()
  leave()
  expect(vi.getTimerCount()).toBe(0)
})

test('a touched tower leads to its own panel, or becomes the subject of this one', async () => {
  const onLine = await open({ type: 'line', lineIds: 'l-qd' })
  const touch = ({ map, layer }: typeof onLine, id: string) => {
    map.tapped(layer('tower').items.get(id), map.center, layer('tower'))
    return map.info?.links ?? []
  }
  touch(onLine, 'l-qd-042')[0].go()
  expect(shownScreen()).toEqual({ name: 'towerTzTj', params: { item: { type: 'tower', towerIds: 'l-qd-042' } } })
  const onTower = await open({ type: 'tower', towerIds: 'l-qd-042' })
  // The tower is already the subject, so a link to its statistics would lead nowhere new.
  expect(touch(onTower, 'l-qd-042')).toEqual([])
  touch(onTower, 'l-qd-043')[0].go()
  expect(onTower.item.towerIds).toBe('l-qd-043')
  expect(onTower.reload.mock.calls.length).toBe(1)
})

test('a tower stands in the middle with its name; one without a position is not drawn', async () => {
  // Changed before the screen opens, because the towers are drawn from the first answer.
  client.world.tower('l-qd-003')!.longitudeGps = ''
  const { map, layer } = await open({ type: 'tower', towerIds: 'l-qd-002' })
  const tower = layer('tower').items.get('l-qd-002')!
  // The name has 14 characters, more than 10, so the label keeps the last 9 behind an ellipsis and
  // drops "220kV".
  expect(tower).toMatchObject({ name: '220kV泉东线002号杆塔', label: '…泉东线002号杆塔', at: map.center })
  expect(map.zoom).toBe(15)
  expect(layer('tower').visible).toBe(true)
  expect(layer('tower').items.has('l-qd-003')).toBe(false)
})

test('a search pick that is not drawn is fetched; one that is leaves the map where it is', async () => {
  const { dinwei, map, item, reload, layer, search } = await open({ type: 'tower', towerIds: 'l-qd-002' })
  search.inputSearch = '泉东'
  const before = map.center
  // This tower was drawn along with its line: the subject changes and the panel reloads, but no
  // second request goes out.
  dinwei('l-qd-090')
  await settled()
  expect(map.center).toEqual(before)
  expect(item.towerIds).toBe('l-qd-090')
  expect(reload.mock.calls.length).toBe(1)
  expect(askedAll('GET /bas/findLineByIds')).toHaveLength(1)
  dinwei('l-ds-007')
  await settled()
  // Fetched objects are added to the drawn ones, so the towers of both lines are counted.
  expect(layer('tower').items.size).toBe(180)
  expect(search.inputSearch).toBe('')
  expect(layer('tower').items.get('l-ds-007')).toMatchObject({ at: map.center, labelColor: '#FACC2E' })
})

test('a station that is not drawn still becomes the subject of the panel', async () => {
  const { dinwei, item, reload, layer, map } = await open({ type: 'office', officeIds: 'o-1' })
  expect(asked('GET /bas/findStation2')).toMatchObject({ officeIds: 'o-1' })
  expect(layer('office').items.get('o-1')).toMatchObject({ at: map.center })
  // Stations are not fetched on a pick. The subject is set and the panel reloaded before the map
  // looks for the station, so a miss ends in a toast only.
  dinwei('o-2')
  expect(item.officeIds).toBe('o-2')
  expect(reload.mock.calls.length).toBe(1)
  expect(toasts()).toEqual(['暂无记录！'])
})

test('a selection that finds nothing says so and draws nothing', async () => {
  answer('GET /bas/findLineByIds', () => [])
  const { layer } = await open({ type: 'line', lineIds: 'gone' })
  expect(toasts()).toEqual(['未找到对应的信息！'])
  expect(feedback.overlays.length).toBe(0)
  expect(layer('line').items.size).toBe(0)
})

test('the search pages by ten until all are there', async () => {
  // The page number arrives as text. Pages of 10, 10 and 3 rows make up the count of 23, so the
  // last `loadMore` below sends nothing.
  answer('GET /bas/findDataByInputSearch', ({ pageNo }) => ({
    list: Array.from({ length: pageNo === '3' ? 3 : 10 }, (_, at) => ({ id: `${pageNo}-${at}` })),
    count: 23,
  }))
  const { search } = await open({ type: 'line', lineIds: 'l-qd' })
  const { searchList } = search
  await searchList.refresh()
  expect(asked('GET /bas/findDataByInputSearch')).toMatchObject({ pageSize: '10', userid: 'u-liwei', viewType: '1' })
  await searchList.loadMore()
  await searchList.loadMore()
  await searchList.loadMore()
  expect(searchList.rows.length).toBe(23)
  expect(searchList.more).toBe(false)
  expect(askedAll('GET /bas/findDataByInputSearch')).toHaveLength(3)
})
