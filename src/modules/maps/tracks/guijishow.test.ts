import { expect, test, vi } from 'vitest'
import {
  answer,
  asked,
  askedAll,
  client,
  openScreen,
  origin,
  settled,
  signIn,
  silence,
  toasts,
} from '../../../../test/client'
import { feedback } from '@/core/feedback'
import type { FieldMap } from '@/kit/map/map'
import { phone } from '@/plugins/phone'
import { guijishowCtrl } from './guijishow'

const detail = 'GET /bas/getGuijiPointByGuijiId'
const drawn = (map: FieldMap, layer: string) => [...map.layer(layer).items.keys()].sort()
async function openViewer(recordId?: string) {
  signIn()
  const screen = openScreen(() => guijishowCtrl({ root_guijiTower: { id: 'l-qd-003', recordId } }))
  await settled()
  return { ...screen.ctrl, leave: screen.leave }
}

test('each track of the tower is fetched once, and one that fails leaves nothing of the last', async () => {
  const { map, view, loading, changeRecord } = await openViewer()
  const [first, second] = view.records.map(record => record.id)
  answer(detail, silence)
  await changeRecord(second).catch(() => {})
  expect(drawn(map, 'line')).toEqual([])
  expect(drawn(map, 'marks')).toEqual([])
  expect(loading.failed).toBe(true)
  expect(feedback.overlays).toEqual([])
  answer(detail)
  await loading.again()
  await changeRecord(first)
  expect(askedAll(detail).map(({ params }) => params.id)).toEqual([first, second, second])
  expect(drawn(map, 'line')).toEqual(['end', 'path', 'start'])
})

test('a named track is the only one', async () => {
  const { view } = await openViewer('g-l-qd-003-1')
  expect(asked('GET /bas/getGuijiListByTowerId')).toEqual({ targetTowerId: 'l-qd-003', id: 'g-l-qd-003-1' })
  expect(view.records).toHaveLength(1)
})

const at = { lntGps: '117.1', latGps: '36.6' }
test.each([
  [undefined, [], 0],
  [[at], ['start'], 0],
  [[{}, at, at], [], 1],
  [[at, { lntGps: '117.1' }, at], ['start'], 1],
])('of the points %j, %j is drawn, and the marks that have a place', async (pointList, line, gaps) => {
  answer(detail, () => ({ pointList, markList: [{ jdGps: 117, wdGps: 36, type: 9 }, { type: 1 }] }))
  const { map, view } = await openViewer()
  expect(drawn(map, 'line')).toEqual(line)
  expect(view.gaps).toBe(gaps)
  expect(drawn(map, 'marks')).toEqual(['0'])
  expect(map.unplaced).toBe(1)
})

test('a photo mark shows its pictures until the map is touched again', async () => {
  answer(detail, () => ({ markList: [{ jdGps: 117, wdGps: 36, type: '2', filepath: '/a.jpg,,http://b.test/b.jpg' }] }))
  const { map, view } = await openViewer()
  map.tapped(map.layer('marks').items.get('0'))
  expect(view.mark).toEqual({ remarks: '', pictures: [`${origin}/static/a.jpg`, 'http://b.test/b.jpg'], voices: [] })
  map.rested([117, 36], 14)
  expect(view.mark).toBeUndefined()
  expect(view.listOpen).toBe(false)
})

test('a voice mark that cannot be played says so', async () => {
  answer(detail, () => ({ markList: [{ jdGps: 117, wdGps: 36, type: '3', filepath: '/a.amr' }] }))
  const { map, view, playVoice } = await openViewer()
  map.tapped(map.layer('marks').items.get('0'))
  vi.mocked(phone.play).mockRejectedValue(new Error('cannot play'))
  await playVoice(view.mark!.voices[0])
  expect(phone.play).toHaveBeenCalledWith(`${origin}/static/a.amr`)
  expect(toasts()).toEqual(['播放异常'])
})

test('the map follows the user again seven seconds after his last move, and nothing runs on after it', async () => {
  vi.useFakeTimers()
  client.script['18'] = { direction: '90' }
  const { map, leave } = await openViewer()
  await vi.advanceTimersByTimeAsync(5000)
  map.rested([118, 37], 16)
  await vi.advanceTimersByTimeAsync(6900)
  expect(map.center).toEqual([118, 37])
  expect(map.layer('renyuan').items.get('me')).toMatchObject({ turn: 90 })
  await vi.advanceTimersByTimeAsync(1300)
  expect(map).toMatchObject({ center: [117.05, 36.66], zoom: 16 })
  map.rested([118, 37], 16)
  leave()
  expect(vi.getTimerCount()).toBe(0)
})

test.each([0, 20_000])('that there is no fix is said once, also where the phone takes %i ms to say so', async wait => {
  vi.useFakeTimers()
  phone.fix = () => new Promise((_, reject) => setTimeout(reject, wait, new Error('定位失败')))
  await openViewer()
  await vi.advanceTimersByTimeAsync(1300 + wait)
  feedback.questions[0].answer(true)
  await vi.advanceTimersByTimeAsync(5000)
  expect(feedback.questions).toEqual([])
})
