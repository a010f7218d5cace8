import { expect, test, vi } from 'vitest'
import { client, settled, signIn } from '../../../test/client'
import { flightsLeft, putFlights } from '../../../test/flights'
import { qavdb, uavdb } from '@/core/database'
import { keepFile, letGo } from '@/core/outbox'
import { flights } from '@/domain/local/flights'
import { files } from '@/plugins/files'
import { bothFiles, deleteRecords } from './removal'

test.each([0, 1, 2, 3, 4, 5])(
  'an app that ends %i steps into a deletion leaves a record with its pictures, or neither',
  async steps => {
    signIn('chenfei')
    await putFlights({ id: 'a', parts: ['1'] }, { id: 'b', parts: [] }, { id: 'c', parts: [] })
    const [a, b, c] = await flights.all({}, { order: 'id' })
    let done = 0
    function ending(owner: Record<string, any>, name: string) {
      const step = owner[name]
      const spy = vi.spyOn(owner, name)
      return spy.mockImplementation((...given) => (done++ < steps ? step(...given) : new Promise(() => {})))
    }
    const spies = [ending(qavdb, 'transaction'), ending(uavdb, 'transaction'), ending(files, 'remove')]
    await settled(deleteRecords([a], bothFiles))
    for (const spy of spies) spy.mockRestore()

    await deleteRecords([b])
    const stays = (await flightsLeft()).includes('a')
    expect(stays).toBe(steps < 2)
    expect(client.files.size).toBe(stays ? 2 : 0)
    // the pilot may decide otherwise by then
    await deleteRecords([a, c])
    expect(client.files.size).toBe(stays ? 2 : 0)
  },
)

test('the picture of a defect that was reported at once stays until it has gone up', async () => {
  signIn('chenfei')
  await putFlights({ id: 'a', parts: ['1'] }, { id: 'b', parts: [] })
  const [a, b] = await flights.all({}, { order: 'id' })
  const file = 'file:///data/a-0.jpg'
  const entry = keepFile({ file, url: '/defect/upload', fields: {}, owner: 'defect', keep: true })
  await deleteRecords([a], bothFiles)
  expect([...client.files.keys()]).toEqual([file])
  letGo(entry)
  await deleteRecords([b])
  expect(client.files.size).toBe(0)
})

test('a phone that is too full to note anything still gets its room back', async () => {
  signIn('chenfei')
  await putFlights({ id: 'a' })
  const noting = vi.spyOn(qavdb, 'transaction').mockRejectedValue(new Error('SQLITE_FULL'))
  await deleteRecords(await flights.all(), bothFiles)
  noting.mockRestore()
  expect(client.files.size).toBe(0)
})
