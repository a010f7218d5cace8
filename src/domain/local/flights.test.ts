/*
 * Drops three of the flight app's tables and checks that reads through `flightDb` then come back
 * empty instead of throwing.
 */
import { expect, test } from 'vitest'
import { signIn } from '../../../test/client'
import { uavdb } from '@/core/database'
import { flights, myFlights, trackOf } from './flights'

test('a phone that has never flown has no flights, and no failure', async () => {
  signIn()
  await uavdb.ready()
  // Without `IF EXISTS` a drop fails on an absent table, so `ready` comes first.
  for (const name of ['olvu_flight_op', 'olvu_flight_opfile', 'olvu_flight_dwjl']) await uavdb.run(`DROP TABLE ${name}`)
  expect(await myFlights()).toEqual([])
  expect(await flights.count()).toBe(0)
  expect(await trackOf('a')).toEqual([])
  await expect(flights.all({}, { order: 'nowhere' })).resolves.toEqual([])
})
