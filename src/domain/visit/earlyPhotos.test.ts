import { expect, test, vi } from 'vitest'
import { storedList } from '@/core/locals'
import { client, localFile, settled, signIn } from '../../../test/client'
import { earlyPhotos } from './earlyPhotos'

function photograph(towerId: string) {
  const photoList = [{ imageURI: localFile(`${towerId}.jpg`), path: '', isdanger: 0 } as const]
  earlyPhotos(towerId).keep([{ label: '通道', value: '2', required: '0', beforeQiandao: '1', photoList }])
}

test("photos of an earlier day wait for no check-in; the next one clears away the user's own, and nobody else's", async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  signIn('wangfang')
  photograph('hers')
  signIn('liwei')
  photograph('his')
  const shown = () => ['hers', 'his', 'today'].filter(tower => earlyPhotos(tower).units().length)
  expect(shown()).toEqual(['his'])
  vi.setSystemTime(Date.now() + 24 * 3_600_000)
  expect(shown()).toEqual([])
  photograph('today')
  await settled()
  expect([shown(), client.files.size, storedList('yupaizhaoList').length]).toEqual([['today'], 2, 2])
})
