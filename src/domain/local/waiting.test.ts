import { expect, test } from 'vitest'
import { account } from '@/core/context'
import { qavdb, setEngine } from '@/core/database'
import { signIn } from '../../../test/client'
import { spotRecords } from './spotRecords'
import { hasRecordsWaiting } from './waiting'

test('a home says that records wait, and nothing where the phone has no database', async () => {
  signIn()
  expect(await hasRecordsWaiting()).toBe(false)
  await qavdb.transaction([spotRecords.insert({ id: 's-1', account: account() })])
  expect(await hasRecordsWaiting()).toBe(true)
  setEngine(() => Promise.reject(new Error('none')))
  expect(await hasRecordsWaiting()).toBe(false)
})
