/*
 * Checks that `keepFiles`, run in a shell, has asked for lasting storage exactly once after its
 * delay has passed.
 */
import { expect, test, vi } from 'vitest'
import { keepFiles } from './keptFiles'
import { phone } from './phone'

test('a shell too is asked never to clear the records that wait on the phone', () => {
  vi.useFakeTimers()
  const persist = vi.fn()
  vi.stubGlobal('navigator', { storage: { persist } })
  phone.inShell = () => true
  keepFiles()
  vi.runAllTimers()
  expect(persist).toHaveBeenCalledOnce()
})
