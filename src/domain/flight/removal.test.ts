import { expect, test, vi } from 'vitest'
import { client, settled, signIn } from '../../../test/client'
import { putFlights } from '../../../test/flights'
import { flights } from '@/domain/local/flights'
import { files } from '@/plugins/files'
import { bothFiles, deleteRecords } from './removal'

test('pictures that an ended app has left on the phone go with the next records', async () => {
  signIn('chenfei')
  await putFlights({ id: 'a' }, { id: 'b', parts: [] })
  const [a, b] = await flights.all({}, { order: 'id' })
  // the phone does not come to it any more
  vi.spyOn(files, 'remove').mockImplementationOnce(() => new Promise(() => {}))
  void deleteRecords([a], bothFiles)
  await settled()
  await deleteRecords([b])
  expect([...client.files.keys()]).toEqual([])
})
