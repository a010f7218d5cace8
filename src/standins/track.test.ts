/*
 * Drives the track service by its numbered commands and by made-up positions, then reads the rows
 * it leaves. `walk` feeds the callback that the stubbed phone has captured, so positions arrive
 * only while the service is watching. The tests cover a pause and a change of user.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { signIn } from '../../test/client'
import { forgetUser } from '@/core/context'
import { qavdb } from '@/core/database'
import { addTrack, trackPoints, tracks } from '@/domain/local/tracks'
import { type Fix, phone } from '@/plugins/phone'
import type { TrackState } from '@/plugins/track'
import { commands } from './track'

const track = (command: string, about?: object) => commands['18'](command, about) as Promise<TrackState>
let report: ((fix: Fix) => void) | undefined
function walk(...steps: [latitude: number, altitude: number, accuracy?: number][]) {
  for (const [latitude, altitude, accuracy = 5] of steps)
    report?.({ latitude, longitude: 117, altitude, accuracy, speed: 1 })
  // Commands and positions share one queue, so this answer comes after the positions above are
  // dealt with.
  return track('9')
}
const latitudes = async () => (await trackPoints.all({}, { order: 'sort' })).map(point => point.lat_gps)
const end = { name: '上山路', start_addr: 'a', end_addr: 'b', public_flag: '0', describe: '' }
beforeEach(() => {
  signIn()
  phone.fix = () => Promise.reject(new Error('no fix yet'))
  phone.watchFix = tell => ((report = tell), () => (report = undefined))
})

test('a track holds what was walked while it recorded, and its totals', async () => {
  await expect(track('1', { traceId: 't1' })).rejects.toBe('没有找到该轨迹，请重新采集')
  await qavdb.transaction([tracks.insert({ id: 't1', status: 1 })])
  expect(await track('1', { traceId: 't1' })).toBe('ok')

  // a phone at rest reports the same place again and again, and now and then a rough one far away
  await walk([36.006, 80, 800], [36, 80], [36.00001, 80], [36.006, 80, 800], [36.001, 100])
  expect(await track('2', { traceId: 't1' })).toBe('ok')
  expect(await tracks.one()).toMatchObject({ status: '2', point_nums: 2 })
  // While paused, the fix is remembered but not added: the total stays at the 0.001 degrees of
  // latitude walked, 111 metres.
  expect((await walk([36.5, 500])).distance_all).toBe(111)
  // Going on adds the remembered fix at 36.5 as a point with distance 0, so the jump from 36.001
  // counts neither as way nor as climb.
  await track('1', { traceId: 't1' })
  await walk([36.501, 490])
  await track('0', { traceId: 't1', ...end })

  // the way made while it was paused does not count
  const totals = { distance_all: 222, total_climb: 20, total_decline: 10, avg_altitude: 292.5, avg_speed: 1 }
  // The average altitude is (80 + 100 + 500 + 490) / 4 = 292.5.
  expect(await tracks.one()).toMatchObject({ ...end, ...totals, status: '0', min_altitude: 80, max_altitude: 500 })
  expect({ latitudes: await latitudes(), report }).toEqual({ latitudes: [36, 36.001, 36.5, 36.501], report: undefined })
})

test('a track goes on from its rows when its owner is back, and holds nothing of whoever came between', async () => {
  await addTrack({ id: 't2', user_id: 'u-liwei', status: '1' })
  vi.useFakeTimers({ now: 0, toFake: ['Date'] })
  await track('1', { traceId: 't2' })
  await walk([36, 80], [36.001, 80])
  // a rest at the last point
  vi.setSystemTime(600_000)
  // No new point comes of this, but the 600 seconds are written to the row.
  await walk([36.001, 80])
  forgetUser()
  signIn('wangfang')
  await walk([37, 80])
  await vi.waitFor(() => expect(report).toBeUndefined())

  signIn('liwei')
  // Takes up the open track from its row and starts the watch again; without it `walk` would have
  // nothing to report to.
  await track('9')
  await walk([36.001, 80], [36.002, 80])
  await track('0', { traceId: 't2', ...end })
  // 36.001 appears twice because the first fix after a restart has no earlier point to be compared
  // with.
  expect(await latitudes()).toEqual([36, 36.001, 36.001, 36.002])
  expect(await tracks.one()).toMatchObject({ point_nums: 4, distance_all: 222, long_time: 600 })
})
