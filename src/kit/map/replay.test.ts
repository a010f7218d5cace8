/*
 * Tests a replay from its sums to its clock. `Angle` and `interpolation` are checked alone, then
 * `replayAt`, which builds on both and needs only a time, and last `trackReplay`, which feeds it
 * from an interval and puts the car on a layer.
 */
import { expect, test, vi } from 'vitest'
import { openScreen } from '../../../test/client'
import { createMap, type Point } from './map'
import { Angle, interpolation, replayAt, trackReplay } from './replay'

test.each([
  ['east', 1, 0, 0],
  ['north-east', 1, 1, -45],
  ['north', 0, 1, -90],
  ['north-west', -1, 1, -135],
  ['west', -1, 0, 180],
  ['south-west', -1, -1, 135],
  ['south', 0, -1, 90],
  ['south-east', 1, -1, 45],
])('a picture that faces east is turned to the %s', (_way, x, y, angle) => {
  expect(Angle(117, 36, 117 + x, 36 + y)).toBeCloseTo(angle)
})

// At speed 1 there are 12.5 steps, so `i` runs from 0 to 12 and ends at 12 / 12.5 = 0.96; the end
// itself is appended as the 14th point.
test('a leg has 14 points at the usual speed, the last but one at 96 % of the way', () => {
  const points = interpolation([0, 0], [100, 50])
  expect(points).toHaveLength(14)
  expect([points[0], points[12], points[13]]).toEqual([
    [0, 0],
    [96, 48],
    [100, 50],
  ])
})

/** Two legs of 100: where x and y add up to 108, the car has gone so far. */
const path: Point[] = [
  [0, 0],
  [100, 0],
  [100, 100],
]
// The first leg begins at 1040 ms, one leg time and one step after the start; each step covers 8
// of 100.
test.each([
  ['the car has not set out', 1000, undefined],
  ['its first step', 1040, 8],
  ['its last step', 1520, 100],
  ['it waits at the end of the leg', 2000, 100],
  ['the second leg has begun', 2040, 108],
  ['it rests on the last fix', 99_960, 200],
])('after so many milliseconds %s', (_what, ms, way) => {
  const at = replayAt(path, ms).car?.at
  expect(at && Math.round(at[0] + at[1])).toBe(way)
})

test('a replay takes the place of the last one, rests under another screen, and ends with its own', () => {
  // Fake timers must be in place before `movementInit` starts its interval.
  vi.useFakeTimers()
  const map = createMap()
  const car = { url: 'car', width: 15.6, height: 26.4 }
  const { ctrl: movementInit, leave, cover, show } = openScreen(() => trackReplay(map))
  const layer = map.layer('track')
  const place = () => (layer.items.get('car') as any)?.at[0]
  movementInit({ path, car })
  vi.advanceTimersByTime(1500)
  movementInit({
    path: [
      [10, 0],
      [20, 0],
    ],
    car,
  })
  // The first car was already on the layer; the new replay cleared it, and its own has not set
  // out.
  expect([...layer.items.keys()]).toEqual(['path'])
  vi.advanceTimersByTime(1040)
  expect(place()).toBeCloseTo(10.8)
  cover()
  vi.advanceTimersByTime(5000)
  expect(place()).toBeCloseTo(10.8)
  show()
  // Two steps on from 10.8, at 0.8 each: the covered 5000 ms did not count.
  vi.advanceTimersByTime(80)
  expect(place()).toBeCloseTo(12.4)
  leave()
  expect(vi.getTimerCount()).toBe(0)
})
