import { expect, test, vi } from 'vitest'
import { getNowDate } from '@/core/dates'
import { storedList } from '@/core/locals'
import { keepFile } from '@/core/outbox'
import { addVisitFiles } from '@/domain/local/visits'
import { client, localFile, signIn } from '../../../test/client'
import { earlyPhotos } from './earlyPhotos'
import { visitToBegin } from './keptVisit'

function photograph(towerId: string) {
  const photoList = [{ imageURI: localFile(`${towerId}.jpg`), path: '', isdanger: 0 } as const]
  earlyPhotos(towerId).keep([{ label: '通道', value: '2', required: '0', beforeQiandao: '1', photoList }])
}

test("photos of the way wait for their check-in past midnight, until the user's first ones to another tower", async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  signIn('wangfang')
  photograph('hers')
  signIn('liwei')
  photograph('his')
  const shown = () => ['hers', 'his', 'today'].filter(tower => earlyPhotos(tower).units().length)
  expect(shown()).toEqual(['his'])
  vi.setSystemTime(Date.now() + 24 * 3_600_000)
  expect(shown()).toEqual(['his'])
  photograph('today')
  await vi.waitFor(() => expect(client.files.size).toBe(2))
  expect([shown(), storedList('yupaizhaoList').length]).toEqual([['today'], 2])
  earlyPhotos('today').forget()
  vi.setSystemTime(Date.now() + 24 * 3_600_000)
  expect(shown()).toEqual([])
})

test('photos of yesterday stay while a check-in of today has got no answer, but not for one before them', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  signIn('liwei')
  visitToBegin('passed', getNowDate()).change({ dayTaskId: '' })
  vi.setSystemTime(Date.now() + 24 * 3_600_000)
  for (const tower of ['passed', 'reached']) photograph(tower)
  vi.setSystemTime(Date.now() + 24 * 3_600_000)
  visitToBegin('reached', getNowDate()).change({ dayTaskId: '' })
  photograph('next')
  vi.setSystemTime(Date.now() + 24 * 3_600_000)
  photograph('next')
  expect(['passed', 'reached'].map(tower => earlyPhotos(tower).units().length)).toEqual([0, 1])
})

test('a photo that a check-in has taken over keeps its file, though the client was closed before it was forgotten here', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  signIn('liwei')
  for (const tower of ['stored', 'sent', 'never']) photograph(tower)
  const fileOf = (tower: string) => earlyPhotos(tower).units()[0].photoList[0].imageURI
  await addVisitFiles('visit', [{ filepath: fileOf('stored') }])
  keepFile({ file: fileOf('sent'), url: '/image/uploadImageForNewURL', owner: 'visit', fields: {} })
  const taken = [fileOf('stored'), fileOf('sent')]
  vi.setSystemTime(Date.now() + 24 * 3_600_000)
  photograph('next')
  await vi.waitFor(() => expect([...client.files.keys()]).toEqual([...taken, fileOf('next')]))
})
