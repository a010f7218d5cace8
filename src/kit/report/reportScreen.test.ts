/*
 * Runs a report on loads that each test ends by hand, in an order of its own, to see which answer
 * the screen keeps and what it says the figures are of. `report` joins a week strip, one chooser
 * and two views over a single `load`, which notes in `asked` the day and grade at the moment of
 * asking. It answers the opening load itself, so `loads[1]` is the first that a test causes.
 * Renewals are set off by `show` or `resumes.tell`.
 */
import { expect, test, vi } from 'vitest'
import { feedback } from '@/core/feedback'
import { RequestFailed } from '@/core/http'
import { newLife, resumes } from '@/core/screens'
import { weekStrip } from '@/kit/dates/weekStrip'
import { openScreen, settled, tapSheet } from '../../../test/client'
import { chooser } from './chooser'
import type { Figures } from './figures'
import { reportScreen } from './reportScreen'
import type { ReportTable } from './reportTable'

/** A report whose loads end when the test says so; the first has been answered with 1. */
async function report(more: Partial<ReportTable> = {}) {
  const loads: { asked: string; answer(value: number): Promise<void>; fail(): Promise<void> }[] = []
  const load = () =>
    new Promise<Figures>((resolve, reject) =>
      loads.push({
        asked: [period.day, grade.chosen?.label].join(' ').trim(),
        // Resolving returns before the code that waits for the answer has run, so tests await the
        // promise of `settled` before they look.
        answer: value => (resolve({ summary: [['数', value]] }), settled()),
        fail: () => (reject(new RequestFailed('/x', 500)), settled()),
      }),
    )
  const life = newLife()
  const period = openScreen(weekStrip, life).ctrl
  const grade = chooser({ label: '等级', offers: async () => [{ label: '220kV', value: '220' }] })
  const views = ['班组', '线路'].map(label => ({ label, load, choosers: [grade] }))
  const { ctrl: screen, show } = openScreen(() => reportScreen({ title: '', period, views, ...more }), life)
  await loads[0].answer(1)
  return { show, screen, period, grade, loads, shown: () => screen.latest.figures?.summary?.[0][1] }
}

test('an overtaken answer or failure changes nothing', async () => {
  const { screen, loads, shown } = await report()
  // These are loads 1, 2 and 3, and only 3 is the newest. An overtaken load still rejects when it
  // fails, hence the `catch`.
  for (const tab of [0, 0, 1]) screen.show(tab).catch(() => {})
  await loads[3].answer(4)
  await loads[2].answer(3)
  await loads[1].fail()
  expect(shown()).toBe(4)
  expect(screen).toMatchObject({ tab: 1, latest: { failed: false } })
  expect(feedback.overlays).toEqual([])
})

test('figures stand while they are asked for again, and never under another period or view than their own', async () => {
  const { screen, period, loads, shown } = await report()
  const again = screen.load().catch(() => {})
  await loads[1].fail()
  await again
  expect(shown()).toBe(1)
  expect(screen.latest.failed).toBe(true)
  // Another day clears the figures at once, before any answer; the failure above left them, as its
  // conditions were the same. This is load 2, which stays unanswered, and the turn to the second
  // view makes load 3.
  period.choose(3).catch(() => {})
  expect(shown()).toBeUndefined()
  screen.show(1).catch(() => {})
  await loads[3].fail()
  expect(shown()).toBeUndefined()
  expect(screen).toMatchObject({ tab: 1, latest: { failed: true } })
  void screen.load()
  await loads[4].answer(2)
  expect(shown()).toBe(2)
  expect(screen).toMatchObject({ tab: 1, latest: { caption: `${period.day} · 线路` } })
})

// The numbers are what is shown while a load, and then a search, for unchanged conditions are
// unanswered: 1 is the old figure, `undefined` an emptied report.
test.each([
  [undefined, 1, 1],
  ['search', 1, undefined],
  ['load', undefined, undefined],
] as const)('emptied by %s', async (emptiedBy, duringLoad, duringSearch) => {
  const { screen, shown } = await report({ emptiedBy })
  void screen.load()
  expect(shown()).toBe(duringLoad)
  void screen.search()
  expect(shown()).toBe(duringSearch)
})

test.each([
  [undefined, 2],
  ['tap', 1],
  ['search', 0],
] as const)('loading on %s, a tap and a turn ask %i times', async (loadsOn, times) => {
  const { period, loads } = await report({ loadsOn })
  void period.choose(2)
  void period.TurnRight()
  // One is taken off for the load that opening the report caused.
  expect(loads.length - 1).toBe(times)
})

test('a choice loads and is named; a sheet that is closed does nothing', async () => {
  const { screen, grade, loads } = await report()
  await settled(screen.choose(grade))
  feedback.sheets[0].choose(undefined)
  await settled(screen.choose(grade))
  await tapSheet('220kV')
  await loads[1].answer(2)
  // The opening load and the one for 220kV: the sheet closed without a choice has asked for
  // nothing.
  expect(loads).toHaveLength(2)
  expect(screen.latest.caption).toMatch(/班组 · 220kV$/)
})

test.each([undefined, 'load', 'search'] as const)(
  'a renewal covers nothing, and the figures stand until the new are there; one that fails is named (emptied by %s)',
  async emptiedBy => {
    const { screen, loads, shown, show } = await report({ emptiedBy })
    show()
    expect(feedback.overlays).toEqual([])
    // A renewal does not pass through `load` of the figures, which would set `loading` and could
    // clear them.
    expect([shown(), screen.latest.loading]).toEqual([1, false])
    await loads[1].fail()
    expect([shown(), screen.latest.failed]).toEqual([1, true])
    resumes.tell(20 * 60_000)
    await loads[2].answer(3)
    expect([shown(), screen.latest.failed]).toEqual([3, false])
  },
)

test('a renewal repeats the last load: days that were only picked, or turned to, do not come into force', async () => {
  // Only `Date` is faked, so timers run on as usual. Month 11 is December.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 11, 30, 17) })
  const { screen, period, grade, loads, show } = await report({ loadsOn: 'search' })
  grade.chosen = { label: '220kV', value: '220' }
  void screen.load()
  await loads[1].answer(2)
  // a report may take a choice back once its figures are there
  grade.chosen = undefined
  await period.choose(3)
  show()
  await loads[2].answer(3)
  // Both loads ask for 30 December with 220kV, although the strip and the chooser had moved on
  // before the second: the renewal puts the noted choices back while it asks.
  expect(loads.slice(1).map(({ asked }) => asked)).toEqual(['2026-12-30 220kV', '2026-12-30 220kV'])
  // Once the renewal is over, the user's own day and his empty choice stand as he left them.
  expect([period.day, grade.chosen]).toEqual(['2027-01-02', undefined])
  // The controls no longer show what the figures are of, so the note gives the whole caption.
  expect(screen.latest.note()).toBe('2026-12-30 · 班组 · 220kV')
})

test('over the turn of the year a report goes on to the new day, and asks once', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 11, 31, 17) })
  const { screen, loads, shown } = await report()
  vi.setSystemTime(new Date(2027, 0, 1, 8))
  resumes.tell()
  // The strip's step to the new day and the renewal must not each ask: one load from opening, one
  // for 1 January.
  expect(loads.map(({ asked }) => asked)).toEqual(['2026-12-31', '2027-01-01'])
  // the strip stands on the new day already: these say that they are of the old one
  expect([shown(), screen.latest.note()]).toEqual([1, '2026-12-31 · 班组'])
  await loads[1].answer(2)
  expect([shown(), screen.latest.caption]).toEqual([2, '2027-01-01 · 班组'])
})
