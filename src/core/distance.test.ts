import { expect, test } from 'vitest'
import { metresBetween } from './distance'
import { getBaiDuDistance } from './offered'

test.each([
  ['a degree at the equator', metresBetween, [0, 0, 0, 1], 111319.49],
  ['a degree at the equator, Baidu', getBaiDuDistance, [0, 0, 0, 1], 111194.87],
  ['numeric text', metresBetween, ['0', '0', '0', '1'], 111319.49],
  ['latitudes beyond the map', getBaiDuDistance, [80, 117, 75, 117], 0],
  ['the same meridian', getBaiDuDistance, [0, 190, 0, -170], 0],
  ['equal points', getBaiDuDistance, [36.66, 117.05, 36.66, 117.05], 0],
  ['opposite points', metresBetween, [0, 0, 0, 180], 20037508.34],
] as const)('metres between %s', (_case, reckon, [lat1, lng1, lat2, lng2], metres) => {
  expect(reckon(lat1, lng1, lat2, lng2)).toBeCloseTo(metres, 1)
})
