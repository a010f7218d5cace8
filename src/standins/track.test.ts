import { expect, test } from 'vitest'
import { qavdb } from '@/core/database'
import { type Fix, phone } from '@/plugins/phone'
import { commands } from './track'

const header = 'BAS_C_MAP_PLACEMARK'
const track = (command: string, about?: object) => commands['18'](command, about) as Promise<any>

test('a track holds what was walked while it recorded, and its totals', async () => {
  let report = (_fix: Fix) => {}
  phone.watchFix = tell => ((report = tell), () => {})
  const walk = async (...steps: [latitude: number, altitude: number][]) => {
    for (const [latitude, altitude] of steps) report({ latitude, longitude: 117, altitude, accuracy: 5, speed: 1 })
    return track('9')
  }
  await expect(track('1', { traceId: 't1' })).rejects.toBe('没有找到该轨迹，请重新采集')
  await qavdb.run(`INSERT INTO ${header} (id, status) VALUES ('t1', '1')`)
  expect(await track('1', { traceId: 't1' })).toBe('ok')

  // a phone at rest reports the same place again and again
  await walk([36, 80], [36.00001, 80], [36.001, 100])
  expect(await track('2', { traceId: 't1' })).toBe('ok')
  expect(await qavdb.one(`SELECT status, point_nums FROM ${header}`)).toEqual({ status: '2', point_nums: 2 })
  await walk([36.5, 500])
  await track('1', { traceId: 't1' })
  await walk([36.501, 490])
  const end = { name: '上山路', start_addr: 'a', end_addr: 'b', public_flag: '0', describe: '' }
  await track('0', { traceId: 't1', ...end })

  const kept = (await qavdb.one(`SELECT * FROM ${header}`))!
  expect(kept).toMatchObject({ ...end, status: '0', point_nums: 4, min_altitude: 80, max_altitude: 500 })
  // twice a thousandth of a degree; the way made while it was paused does not count
  expect(kept.distance_all).toBeCloseTo(222.6, 0)
  const points = await qavdb.all('SELECT lat_gps FROM BAS_C_MAP_COORDINATES ORDER BY sort')
  expect(points.map(point => point.lat_gps)).toEqual([36, 36.001, 36.5, 36.501])
})
