import { expect, test, vi } from 'vitest'
import { allPages, earlierThan } from './lookUps'

test.each([
  ['the latest first', ['2026-12-28', '2026-12-27', '2026-12-26', '2026-12-25'], 1],
  ['the oldest first', ['2026-12-25', '2026-12-26', '2026-12-27', '2026-12-28'], 2],
  ['the oldest first, a page of one day', ['2026-12-27', '2026-12-27', '2026-12-28', '2026-12-28'], 2],
])('a list is read back to an earlier day only where its order allows it: %s', async (_order, days, asked) => {
  const rows = days.map(day => ({ day }))
  const pages = vi.fn(async (pageNo: number) => ({ rows: rows.slice(pageNo * 2 - 2, pageNo * 2), more: pageNo < 2 }))
  await allPages(
    pages,
    earlierThan('2026-12-28', ({ day }: { day: string }) => day),
  )
  expect(pages).toHaveBeenCalledTimes(asked)
})
