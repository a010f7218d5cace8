import { expect, test, vi } from 'vitest'
import { closeSheets, feedback } from '@/core/feedback'
import { localFile, signIn } from '../../test/client'
import { commands } from './camera'
import { type ChecklistRound, checklistRound } from './checklist'

vi.mock('./pictures', () => ({ keepPicture: async () => localFile('shot.jpg') }))

test('after each shot the camera goes on with the unit that follows, and then with those left out', async () => {
  const round = await checklistRound(['塔全貌', '基础', '绝缘子串'].map((name, code) => ({ name, code: String(code) })))
  const shootAt = async (index: number) => {
    await round.keep(index, new Blob())
    return round.lackingAfter(index)
  }
  expect([await shootAt(1), await shootAt(2), await shootAt(0)]).toEqual([2, 0, -1])
})

test('a message that is opened over the camera leaves no shot behind in it', async () => {
  signIn('liwei')
  const answer = commands['10']("[{name:'塔全貌',code:'1'},{name:'基础',code:'3'}]")
  await vi.waitFor(() => expect(feedback.popups).toHaveLength(1))
  await (feedback.popups[0].props.round as ChecklistRound).keep(1, new Blob())
  closeSheets()
  expect(await answer).toMatch(/code:'?1'?,filePath:''\},\{code:'?3'?,filePath:'.*shot\.jpg'/)
})
