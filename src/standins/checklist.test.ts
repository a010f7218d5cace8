import { expect, test, vi } from 'vitest'
import { localFile } from '../../test/client'
import { checklistRound } from './checklist'

vi.mock('./pictures', () => ({ keepPicture: async () => localFile('shot.jpg') }))

test('after each shot the camera goes on with the unit that follows, and then with those left out', async () => {
  const round = await checklistRound(['塔全貌', '基础', '绝缘子串'].map((name, code) => ({ name, code: String(code) })))
  const shootAt = async (index: number) => {
    await round.keep(index, new Blob())
    return round.lackingAfter(index)
  }
  expect([await shootAt(1), await shootAt(2), await shootAt(0)]).toEqual([2, 0, -1])
})
