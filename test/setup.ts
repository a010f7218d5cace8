import { afterEach, beforeEach, expect, vi } from 'vitest'
import { resetClient, strays } from './client'

/** A notice that one test has left on the screen must not turn into a toast during the next. */
const timers: ReturnType<typeof setTimeout>[] = []
const start = setTimeout
globalThis.setTimeout = Object.assign((...given: Parameters<typeof setTimeout>) => {
  timers.push(start(...given))
  return timers.at(-1)
}, start)

beforeEach(resetClient)
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  for (const timer of timers.splice(0)) clearTimeout(timer)
  expect(strays(), 'what went nowhere').toEqual([])
})
