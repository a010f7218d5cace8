import { afterEach, beforeEach, vi } from 'vitest'
import { resetClient } from './client'

beforeEach(resetClient)
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})
