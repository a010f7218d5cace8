import { expect, test, vi } from 'vitest'
import { makeId } from './ids'

test('record ids are 30 digits and the clock', () => {
  vi.useFakeTimers({ now: 1_700_000_000_000 })
  const ids = Array.from({ length: 50 }, () => makeId())
  for (const id of ids) expect(id).toMatch(/^[0-9A-F]{19}[89AB][0-9A-F]{10}1700000000000$/)
  expect(new Set(ids).size).toBe(50)
})
