/*
 * Drives `holdToTalk` with a scripted recorder and fake timers, so that seconds of holding pass at
 * once. The script supplies `stop`, `discard` and a `limit` that resolves when the recording ends
 * by itself. `press` is started without being awaited, since it stays pending until that limit,
 * and the tests move the clock themselves.
 */
import { expect, test, vi } from 'vitest'
import { client, localFile, openScreen, toasts } from '../../../test/client'
import { toast } from '@/core/feedback'
import { holdToTalk } from './holdToTalk'

const options = { longest: 24, shortest: 800, tooShort: () => toast('录音时间太短') }

// The last column is the length that `keep` gets; undefined means the recording is discarded. At
// 31,000 ms the limit has already kept the file as 24 × 1000 ms, so `release` finds no hold and
// adds no second call.
test.each([
  ['let go too early', 799, false, undefined],
  ['long enough', 800, false, 800],
  ['slid up', 5000, true, undefined],
  ['held beyond the limit', 31_000, false, 24_000],
])('%s', async (_name, held, slid, length) => {
  vi.useFakeTimers()
  const discard = vi.fn(async () => {})
  client.script['Recorder start'] = () => ({
    stop: async () => 'voice',
    discard,
    limit: new Promise(resolve => setTimeout(() => resolve('voice'), 24_000)),
  })
  const keep = vi.fn()
  const { ctrl } = openScreen(() => holdToTalk(keep, options))
  void ctrl.press()
  await vi.advanceTimersByTimeAsync(held)
  ctrl.slide(slid)
  await ctrl.release()
  await vi.advanceTimersByTimeAsync(0)
  expect(keep.mock.calls).toEqual(length === undefined ? [] : [['voice', length]])
  expect(discard).toHaveBeenCalledTimes(length === undefined ? 1 : 0)
  expect(toasts()).toEqual(held < 800 ? ['录音时间太短'] : [])
  expect(ctrl.held).toBe(false)
})

test('a recording that its limit ends while the finger is slid up is thrown away', async () => {
  vi.useFakeTimers()
  const limit = new Promise(resolve => setTimeout(() => resolve(localFile('voice.amr')), 24_000))
  client.script['Recorder start'] = () => ({ stop: async () => '', discard: async () => {}, limit })
  const keep = vi.fn()
  const { ctrl } = openScreen(() => holdToTalk(keep, options))
  void ctrl.press()
  ctrl.slide(true)
  await vi.advanceTimersByTimeAsync(25_000)
  expect(keep).not.toHaveBeenCalled()
  // No release comes here: `press` itself deletes the file that the limit gives, because `cancel`
  // is set.
  expect(client.files.size).toBe(0)
  expect(ctrl.held).toBe(false)
})

test('a finger that has gone before the microphone was open leaves nothing running', async () => {
  vi.useFakeTimers()
  const discard = vi.fn(async () => {})
  client.script['Recorder start'] = async () => {
    await new Promise(resolve => setTimeout(resolve, 3000))
    return { stop: async () => 'voice', discard, limit: new Promise(() => {}) }
  }
  const keep = vi.fn()
  const { ctrl } = openScreen(() => holdToTalk(keep, options))
  void ctrl.press()
  await vi.advanceTimersByTimeAsync(2000)
  // `since` is still Infinity, so the length comes out as -Infinity and counts as too short. The
  // discard waits for the recorder, which opens only at 3000 ms.
  void ctrl.release()
  await vi.advanceTimersByTimeAsync(5000)
  expect(discard).toHaveBeenCalledOnce()
  expect(keep).not.toHaveBeenCalled()
})
