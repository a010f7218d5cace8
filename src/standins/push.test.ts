/*
 * Checks the listening loop that the bind command starts, with a stubbed `fetch` and fake timers:
 * an unusable answer does not end it, but the user's leaving does.
 */
import { expect, test, vi } from 'vitest'
import { forgetUser } from '@/core/context'
import { offerHooks } from '@/plugins/push'
import { commands } from './push'

test("listens on after a gateway's page, and no longer than the user stays", async () => {
  vi.useFakeTimers()
  const received = vi.fn()
  offerHooks({ openNotificationInAndroidCallback() {}, receiveNotificationInAndroidCallback: received })
  const bodies = ['<html>login</html>', '[{"id":"p1"}]']
  const fetch = vi.fn(async () => new Response(bodies.shift() ?? ''))
  vi.stubGlobal('fetch', fetch)
  commands['MPushToast bind']('liwei', 'http://push.test')
  // HTML fails to parse as JSON, so the second request comes only after the 10-second wait.
  await vi.advanceTimersByTimeAsync(10_500)
  expect(received.mock.calls).toEqual([[{ id: 'p1' }]])
  forgetUser()
  fetch.mockClear()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(fetch).not.toHaveBeenCalled()
})
