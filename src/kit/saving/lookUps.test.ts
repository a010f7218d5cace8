import { expect, test, vi } from 'vitest'
import { allPages, earlierThan, resembling } from '@/kit/list/readRows'
import { alike } from './lookUps'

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

const sentAt = (time: string, sent: object) => ({ id: '', save: '', args: [], time, sent })
test('what went out right before midnight is also looked for on the next day', async () => {
  const list = async (_: object, day: string) => ({ rows: day === '2026-12-22' ? ['there'] : [] })
  const { find } = alike({ sent: () => ({}), list, shows: row => row, isOwn: () => true })
  expect(await find(sentAt('2026-12-21 23:59:58', {}), false)).toEqual({ is: 'present', record: 'there' })
  expect(await find(sentAt('2026-12-21 23:50:00', {}), false)).toEqual({ is: 'absent' })
})
test("a row of which the list leaves out what was compared may be a colleague's", async () => {
  const rows: { user: string; task?: string }[] = [{ user: 'u1' }]
  const { find } = alike({
    sent: () => ({ user: 'u1', task: '' }),
    list: async sent => resembling({ rows }, sent, 'user', 'task'),
    shows: ({ user }) => user,
    isOwn: () => true,
  })
  expect(await find(sentAt('2026-12-21 09:00:00', { user: 'u1', task: 't1' }), false)).toMatchObject({ is: 'alike' })
  expect(await find(sentAt('2026-12-21 09:00:00', { user: 'u1', task: '' }), false)).toMatchObject({ is: 'present' })
})
