import { expect, test, vi } from 'vitest'
import { client, localFile, settled, signIn } from '../../../test/client'
import { earlyPhotos } from './earlyPhotos'

function photograph(towerId: string) {
  const photoList = [{ imageURI: localFile(`${towerId}.jpg`), path: '', isdanger: 0 } as const]
  earlyPhotos(towerId).keep([{ label: '通道', value: '2', required: '0', beforeQiandao: '1', photoList }])
}

test("the first photo of a day clears away the user's own of earlier days, and nobody else's", async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  signIn('wangfang')
  photograph('hers')
  signIn('liwei')
  photograph('his')
  vi.setSystemTime(Date.now() + 24 * 3_600_000)
  photograph('today')
  await settled()
  const kept = () => ['hers', 'his', 'today'].filter(tower => earlyPhotos(tower).units().length)
  expect([kept(), client.files.size]).toEqual([['today'], 2])
  signIn('wangfang')
  expect(kept()).toEqual(['hers'])
})
