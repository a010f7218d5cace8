/*
 * Tests the choice among nearby towers where timing matters: overlapping searches, failures,
 * results that have grown old, and a phone without signal. Most tests pass their own `ask` to
 * control what a search finds, move the clock to age a result, and then read the offered sheet.
 * `choose` stays pending while the sheet is open, so it is started through `settled` or `void`.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { client, settled, sheet, signIn } from '../../../test/client'
import { context } from '@/core/context'
import { qavdb } from '@/core/database'
import { RequestFailed } from '@/core/http'
import { getPosition } from '@/core/position'
import { towers } from '@/domain/local/towers'
import { nearTowers } from './nearChoice'
import type { Tower } from './records'

beforeEach(() => void signIn())

test('of two searches at once the later one counts, whichever answers last', async () => {
  const answers: ((towers: Tower[]) => void)[] = []
  // Each search parks its resolver in `answers`, which lets the test answer the second search
  // before the first.
  const near = nearTowers({ ask: () => new Promise(resolve => answers.push(resolve)) })
  const towers = (towerName: string) => [{ id: towerName, towerName }] as Tower[]
  void near.look()
  // `ask` is called only once the position has resolved, so the first search must get that far
  // before the second replaces it; otherwise it would stop without asking.
  await expect.poll(() => answers.length).toBe(1)
  void near.look()
  void near.choose()
  await expect.poll(() => answers.length).toBe(2)
  await settled(answers[1](towers('#002')))
  await settled(answers[0](towers('#001')))
  expect(sheet()).toEqual(['#002'])
})

test('a tap during a search that fails looks again', async () => {
  const ask = vi.fn(async () => [{ id: 'a', towerName: '#001' }] as Tower[])
  // Only the first search fails. `choose` waits for it, swallows the failure and searches again,
  // which gives #001.
  ask.mockRejectedValueOnce(new RequestFailed('', -1))
  const near = nearTowers({ ask })
  // The empty catch keeps the expected failure from surfacing as an unhandled rejection, which
  // would fail the run.
  near.look().catch(() => {})
  await settled(near.choose())
  expect(sheet()).toEqual(['#001'])
})

test('who has walked on since the search is offered the towers where he is now', async () => {
  let towerName = '#012'
  const near = nearTowers({ ask: async () => [{ id: towerName, towerName }] as Tower[] })
  await near.look()
  towerName = '#013'
  // Five minutes is well past the one minute for which found towers count as near.
  vi.setSystemTime(Date.now() + 300_000)
  await settled(near.choose())
  expect(sheet()).toEqual(['#013'])
})

test('where the new towers cannot be had, those of the last search are offered, by where he is now', async () => {
  const { latitude, lontitude } = await getPosition()
  const at = (towerName: string, north: number) =>
    ({ id: towerName, towerName, wdgps: Number(latitude) + north, jdgps: lontitude }) as Tower
  // #012 lies 0.004 degrees north, roughly 445 metres away, and #013 at the phone itself. The
  // search returns them in the opposite order, so the expected sheet proves the sorting by
  // distance.
  const ask = vi.fn(async () => [at('#012', 0.004), at('#013', 0)])
  const near = nearTowers({ ask })
  await near.look()
  vi.setSystemTime(Date.now() + 300_000)
  ask.mockRejectedValue(new RequestFailed('', -1))
  await settled(near.choose())
  expect(sheet()).toEqual(['#013', '#012'])
})

test('without signal the downloaded towers around the phone are offered, though its place has no address', async () => {
  const { latitude: wdgps, lontitude: jdgps } = await getPosition()
  // Without signal the search takes its place from here, and the stored tower has the same
  // coordinates, so it counts as near.
  context.lastPosition = { latitude: wdgps, lontitude: jdgps }
  const row = { user_id: context.user.id, id: 't-3', tower_no: '003', tower_name: '泉东线003' }
  await qavdb.transaction([towers.insert({ ...row, latitude_gps: String(wdgps), longitude_gps: String(jdgps) })])
  client.network = 'none'
  await settled(nearTowers().choose())
  expect(sheet()).toEqual([expect.stringContaining('003')])
})
