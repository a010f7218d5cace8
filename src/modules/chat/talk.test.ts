import { expect, test, vi } from 'vitest'
import { client, openScreen, toasts } from '../../../test/client'
import { holdToTalk } from './talk'

test.each([
  ['let go too early', 799, false, undefined],
  ['long enough', 800, false, 0],
  ['slid up', 5000, true, undefined],
  ['held beyond the limit', 31_000, false, 30],
])('%s', async (_name, held, slid, seconds) => {
  vi.useFakeTimers()
  const discard = vi.fn(async () => {})
  client.script['Recorder start'] = () => ({
    stop: async () => 'voice',
    discard,
    limit: new Promise(resolve => setTimeout(() => resolve('voice'), 30_000)),
  })
  const send = vi.fn()
  const { ctrl } = openScreen(() => holdToTalk(send))
  void ctrl.press()
  await vi.advanceTimersByTimeAsync(held)
  ctrl.slide(slid)
  await ctrl.release()
  await vi.advanceTimersByTimeAsync(0)
  expect(send.mock.calls).toEqual(seconds === undefined ? [] : [['voice', seconds]])
  expect(discard).toHaveBeenCalledTimes(seconds === undefined ? 1 : 0)
  expect(toasts()).toEqual(held < 800 ? ['录音时间太短'] : [])
  expect(ctrl.held).toBe(false)
})
