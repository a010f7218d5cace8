import { afterEach, beforeEach, expect, vi } from 'vitest'
import { resetClient, strays } from './client'

beforeEach(resetClient)
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  expect(strays(), 'what went nowhere').toEqual([])
})
