/*
 * Opens each listed state in a browser, taps its way to navigation by car and reads the target's
 * coordinates from the request that this sends. The distance to the nearest tower of the demo is
 * noted by state and judged at the end. States are grouped by user, so one login serves all of a
 * user's states.
 */
import { expect, test } from 'vitest'
import { atRest, backHome, openState } from '../browserPhone'
import { allStates } from '../states'
import { demoWorld, login, openPhone } from './browser'

/** The states from which the user is led to a tower, or to a point beside one. */
const leading = [
  'index',
  'wodeyuqi',
  'wodeyuqi_teshu',
  'towerPatrol',
  'towerlist',
  'tongdaoXunshiList',
  'dunShouList',
  'dunShouDianList',
  'yjDsTaskList',
  'yjDundianList',
  'defectsDetail',
]
const states = (await allStates()).filter(({ name }) => leading.includes(name))

test('from every screen that leads the way one arrives at the tower', async () => {
  // A listed name that no state bears would otherwise be left out unnoticed.
  expect(states.length).toBe(leading.length)
  const arrivals: Record<string, number> = {}
  for (const as of new Set(states.map(state => state.as))) {
    const page = await openPhone()
    await login(page, as)
    for (const { name, params, prepare } of states.filter(state => state.as === as)) {
      const world = demoWorld()
      await prepare(page, world)
      if (name !== 'index') await openState(page, name, params(world))
      await atRest(page)
      const screen = page.locator(`[data-screen=${name}]`)
      const button =
        name === 'towerlist' ? screen.locator('.van-cell--clickable') : screen.getByRole('button', { name: '导航' })
      await button.first().click()
      // The wait begins before the tap, so a quick request is not missed.
      const [request] = await Promise.all([
        page.waitForRequest(/changeGpsToBaidu/),
        page.getByRole('button', { name: '驾车' }).click(),
      ])
      const { wdgps, jdgps } = Object.fromEntries(new URL(request.url()).searchParams)
      arrivals[name] = Math.round(Math.min(...world.towers.map(tower => world.metresTo(tower.id, wdgps, jdgps))))
      await atRest(page)
      await backHome(page)
    }
  }
  // Written as a negation so that NaN, from missing coordinates, counts as a failure too: `NaN >
  // 50` would be false.
  expect(Object.entries(arrivals).filter(([, metres]) => !(metres < 50))).toEqual([])
})
