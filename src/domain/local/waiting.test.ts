import { expect, test } from 'vitest'
import { account } from '@/core/context'
import { qavdb } from '@/core/database'
import { signIn } from '../../../test/client'
import { spotRecords } from './spotRecords'
import { visits } from './visits'
import { knowsOfWaiting, recordsWaiting } from './waiting'

test('a home knows at once whether offline records wait, and whose they are', async () => {
  signIn()
  await qavdb.transaction([spotRecords.insert({ id: 's-1', account: account() })])
  await recordsWaiting()
  expect(knowsOfWaiting()).toBe(true)
  signIn('wangfang')
  expect(knowsOfWaiting()).toBe(false)
  signIn()
  await qavdb.transaction([spotRecords.remove({ id: 's-1' })])
  await recordsWaiting()
  expect(knowsOfWaiting()).toBe(false)
  // he has not checked out yet
  await qavdb.transaction([visits.insert({ opid: 'v-1', account: account(), opstatus: '1' })])
  await recordsWaiting()
  expect(knowsOfWaiting()).toBe(true)
})
