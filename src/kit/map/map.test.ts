/*
 * Tests the map's state and sums without a drawing library. With no renderer attached, `moveTo`
 * goes straight on to `rested`, so `center` and `zoom` can be read right after `fit`. Where calls
 * to the drawing side matter, an object of mock functions is attached and records them.
 */
import { expect, test, vi } from 'vitest'
import { feedback } from '@/core/feedback'
import { tapSheet } from '../../../test/client'
import { tileProjection } from './baseMap'
import { createMap, type Renderer, frame, point } from './map'
import { pictures } from './pictures'

const { tower: picture } = pictures

// Empty text and null become 0 and a word becomes NaN, and `isPlace` refuses both. The swapped
// pair fails because 117.05 is over its latitude limit of 85.
test.each([
  ['117.05', '36.66', 'gps', [117.05, 36.66]],
  // the same street corner as the national and the Baidu datum give it
  [117.056038, 36.660393, 'national', [117.05, 36.66]],
  [117.062645, 36.66605, 'baidu', [117.05, 36.66]],
  ['', '36.66', 'gps', undefined],
  [undefined, null, 'baidu', undefined],
  [0, 0, 'gps', undefined],
  ['无', 36, 'gps', undefined],
  // latitude and longitude the wrong way round
  [36.66, 117.05, 'gps', undefined],
] as const)('%s, %s in the %s datum', (longitude, latitude, datum, expected) => {
  // Four decimals, about 11 metres, leave room for the rounding of the datum conversion.
  const at = point(longitude, latitude, datum)
  expect(at && at.map(degrees => +degrees.toFixed(4))).toEqual(expected)
})

test('shows all points as large as they fit between the panels', () => {
  const map = createMap()
  map.covered = { top: 68, bottom: 360 }
  map.fit([
    [117.0, 36.5],
    [117.1, 36.5],
  ])
  // 350 of the 390 pixels for a tenth of a degree
  expect((0.1 * 256 * 2 ** map.zoom) / 360).toBeCloseTo(350)
  expect(map.center[0]).toBeCloseTo(117.05)
  // 232 is the height that `fit` had above: 700 - 68 - 360 - 2 * 20.
  const tall = frame([[117, 36] as const, [117, 37] as const], 390, 232)
  // Mercator stretches degrees towards the pole, so the middle of the drawn span lies north of the
  // mean latitude.
  expect(tall.center[1]).toBeGreaterThan(36.5)
  expect(tall.zoom).toBeLessThan(map.zoom)
  // one point alone is not shown nearer than there are maps
  map.fit([[117, 36]])
  // A single point spans 0 degrees per pixel, which gives an infinite zoom until `frame` caps it
  // at 17.
  expect(map).toMatchObject({ center: [117, 36], zoom: 17 })
})

test('what was put on it before it is drawn is drawn, and later changes follow', () => {
  const map = createMap()
  const layer = map.layer('towers')
  layer.put([{ id: '1', at: [117, 36], picture, label: '#1' }])
  layer.show(false)
  const view: Renderer = { put: vi.fn(), clear: vi.fn(), show: vi.fn(), move: vi.fn() }
  // `attach` hands over the state gathered so far: for each layer its visibility, then its items.
  map.attach(view)
  expect(view.put).toHaveBeenLastCalledWith(layer, [expect.objectContaining({ id: '1' })])
  expect(view.show).toHaveBeenCalledWith(expect.objectContaining({ visible: false }))
  layer.change('1', { label: '#2' })
  // The renderer gets the whole merged item, not just the changed part.
  expect(view.put).toHaveBeenLastCalledWith(layer, [{ id: '1', at: [117, 36], picture, label: '#2' }])
  // An unknown id has nothing to merge with, so no item is made.
  layer.change('none', { label: '#3' })
  expect(layer.items.size).toBe(1)
  layer.clear()
  expect(view.clear).toHaveBeenLastCalledWith(layer)
  expect(layer.items.size).toBe(0)
})

test('of marks on one spot the user says which is meant', async () => {
  const tapped = vi.fn()
  const map = createMap({ tapped })
  const layer = map.layer('towers')
  const circuits = ['泉东I线001', '泉东II线001'].map(
    name => ({ item: { id: name, name, at: [117, 36], picture }, layer }) as const,
  )
  const touch = (...found: (typeof circuits)[number][]) => map.touched(found, [117, 36])
  // The promise is awaited only after the choice, since `touched` does not finish while its sheet
  // is open.
  const both = touch(...circuits)
  await tapSheet('泉东II线001')
  await both
  expect(tapped).toHaveBeenLastCalledWith(circuits[1].item, [117, 36], layer)
  const closed = touch(...circuits)
  // Closing the sheet is not a tap on bare ground: with items found but none meant, `tapped` stays
  // at one call.
  feedback.sheets[0].choose(undefined)
  await closed
  expect(tapped).toHaveBeenCalledTimes(1)
  await touch()
  expect(tapped).toHaveBeenLastCalledWith(undefined, [117, 36], undefined)
})

test('follows the user until it is moved by hand', () => {
  const rested = vi.fn()
  const map = createMap({ rested })
  map.following = true
  // Without a renderer this rests with `byHand` false, which keeps `following`.
  map.moveTo([117, 36])
  expect(map.following).toBe(true)
  // `byHand` is true by default, so this counts as a move by the user.
  map.rested([117.1, 36], map.zoom)
  expect(map.following).toBe(false)
  expect(rested).toHaveBeenLastCalledWith({ zoomed: false, byHand: true })
})

test.each([
  ['EPSG:3857', { wkid: 102100, latestWkid: 3857 }, true],
  ['EPSG:4326', { wkid: 4490 }, true],
  // a map in metres of the country's own grid, and one without ready tiles: the service draws the pictures
  [undefined, { wkid: 4547 }, true],
  [undefined, { wkid: 4326 }, false],
])('the tiles of a map service lie in %s', (projection, spatialReference, singleFusedMapCache) => {
  // The tile scheme is the same in each row, so only the spatial reference and the cache flag
  // decide.
  const tileInfo = { rows: 256, cols: 256, origin: { x: -180, y: 90 }, lods: [{ level: 0, resolution: 0.7 }] }
  expect(tileProjection({ singleFusedMapCache, spatialReference, tileInfo })).toBe(projection)
})
