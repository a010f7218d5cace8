/*
 * Checks the voice notes of a form through `riskVoices`, from speech input or a held button to the
 * upload and the bar that is drawn. The phone and the server are scripted, and a count of the
 * files left on the phone shows whether a recording was cleared away. Every test starts signed in,
 * with an upload that succeeds until the test answers it otherwise.
 */
import { riskVoices } from '@/domain/danger/attachments'
import { beforeEach, expect, test, vi } from 'vitest'
import { answer, asked, client, failure, localFile, openScreen, settled, signIn, toasts } from '../../../test/client'
import { isCovered } from '@/core/feedback'
import { barWidth } from './voiceNotes'

const upload = 'POST /user/audioRecorderUpload'
const open = () => openScreen(() => riskVoices({ owner: () => 'r1', when: 'now' })).ctrl
beforeEach(() => {
  signIn()
  answer(upload, () => ({ status: '0', t: { id: 'v1' } }))
})

test('speech input goes on with the text, and its recording becomes a note of its length', async () => {
  const spoken = { message: '，绝缘子破损', filePath: localFile('s.wav'), fileSize: 70_000 }
  client.script['16'] = JSON.stringify(spoken)
  const list = open()
  expect(await list.speak('A相')).toBe('A相，绝缘子破损')
  // `speak` returns the text without waiting for its note, so the note and its upload must settle
  // before they are looked at.
  await settled()
  expect(list.notes).toMatchObject([{ seconds: 2, width: 20, id: 'v1' }])
  expect(asked(upload)).toMatchObject({ recordId: 'r1', fileType: '1', voiceLength: '2' })

  // An empty message makes `speak` return before it looks at the file, so no second note appears
  // although a path is given.
  client.script['16'] = { ...spoken, message: '' }
  expect(await list.speak('A相')).toBe('A相')
  expect(list.notes).toHaveLength(1)
})

test('a short press leaves nothing; one beyond the limit leaves one note of the full length', async () => {
  vi.useFakeTimers()
  client.script['Recorder start'] = () => {
    const file = localFile('v.webm')
    const limit = new Promise(resolve => setTimeout(() => resolve(file), 24_000))
    return { limit, stop: async () => file, discard: async () => void client.files.delete(file) }
  }
  const list = open()
  const press = async (ms: number) => {
    void list.talk.press()
    await vi.advanceTimersByTimeAsync(ms)
    await list.talk.release()
    await vi.advanceTimersByTimeAsync(0)
  }
  // 900 ms is below the 1001 that `voiceNotes` asks for, so the recording is discarded, and the
  // scripted `discard` removes its file.
  await press(900)
  expect(toasts()).toEqual(['语音不到1秒！'])
  expect(list.notes).toEqual([])
  expect(client.files.size).toBe(0)
  // The limit ends this one at 24 s and makes the note; the release at 30 s then finds no hold. 24
  // is below 30, the last step, which gives a width of 100.
  await press(30_000)
  expect(list.notes).toMatchObject([{ seconds: 24, width: 100 }])
  expect(list.talk.held).toBe(false)
})

test('nothing can be tapped until the recorder has given the file, and the note stands in its list', async () => {
  vi.useFakeTimers()
  let give = (_file: string) => {}
  client.script['Recorder start'] = () => ({
    limit: new Promise(() => {}),
    stop: () => new Promise<string>(resolve => (give = resolve)),
    discard: async () => {},
  })
  const list = open()
  void list.talk.press()
  await vi.advanceTimersByTimeAsync(2000)
  // Not awaited: `release` hangs on `stop` until the test calls `give`.
  void list.talk.release()
  await vi.advanceTimersByTimeAsync(100)
  expect(isCovered()).toBe(true)
  give(localFile('v.webm'))
  await vi.advanceTimersByTimeAsync(0)
  expect([isCovered(), list.notes.length]).toEqual([false, 1])
})

test('a note that could not go up stays and can be sent again', async () => {
  answer(upload, failure)
  client.script['16'] = { message: 'x', filePath: localFile('s.wav'), fileSize: 350_000 }
  const list = open()
  await list.speak('')
  await settled()
  expect(list.state(list.notes[0])).toBe('failed')
  expect(client.files.size, 'the recording is still on the phone').toBe(1)
  // `voiceNotes` says this only where `notSent` is set and the server gave no reason; otherwise
  // the toast would be another.
  expect(toasts()).toContain('网络不稳定，语音稍后自动上传')
  answer(upload, () => ({ status: 0, t: { id: 'v2' } }))
  await list.send()
  expect(list.notes).toMatchObject([{ id: 'v2' }])
  expect(client.files.size).toBe(0)
})

// The limits 3, 10, 15 and 30 are exclusive: 3 seconds already falls in the second step. 30 is
// below none of them, so both kinds get the whole bar.
test.each([
  [2, 30, 20],
  [3, 50, 40],
  [10, 70, 60],
  [15, 100, 80],
  [30, 100, 100],
])('a note of %i seconds has a bar of %i%%, by speech input %i%%', (seconds, held, spoken) => {
  expect(barWidth(seconds, 'hold')).toBe(held)
  expect(barWidth(seconds, 'speech')).toBe(spoken)
})
