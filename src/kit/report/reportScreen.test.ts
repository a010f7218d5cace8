import { expect, test } from 'vitest'
import { feedback } from '@/core/feedback'
import { RequestFailed } from '@/core/http'
import { weekStrip } from '@/kit/dates/weekStrip'
import { openScreen, settled, tapSheet } from '../../../test/client'
import { chooser } from './chooser'
import type { Figures } from './figures'
import { reportScreen } from './reportScreen'
import type { ReportTable } from './reportTable'

/** A report whose loads end when the test says so; the first has been answered with 1. */
async function report(more: Partial<ReportTable> = {}) {
  const loads: { answer(value: number): Promise<void>; fail(): Promise<void> }[] = []
  const load = () =>
    new Promise<Figures>((resolve, reject) =>
      loads.push({
        answer: value => (resolve({ summary: [['数', value]] }), settled()),
        fail: () => (reject(new RequestFailed('/x', 500)), settled()),
      }),
    )
  const period = openScreen(weekStrip).ctrl
  const grade = chooser({ label: '等级', offers: async () => [{ label: '220kV', value: '220' }] })
  const views = ['班组', '线路'].map(label => ({ label, load, choosers: [grade] }))
  const screen = reportScreen({ title: '', period, views, ...more })
  await loads[0].answer(1)
  return { screen, period, grade, loads, shown: () => screen.latest.figures?.summary?.[0][1] }
}

test('an overtaken answer or failure changes nothing', async () => {
  const { screen, loads, shown } = await report()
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
  expect(loads.length - 1).toBe(times)
})

test('a choice loads and is named; a sheet that is closed does nothing', async () => {
  const { screen, grade, loads } = await report()
  void screen.choose(grade)
  await settled()
  feedback.sheets[0].choose(undefined)
  void screen.choose(grade)
  await settled()
  await tapSheet('220kV')
  await loads[1].answer(2)
  expect(loads).toHaveLength(2)
  expect(screen.latest.caption).toMatch(/班组 · 220kV$/)
})
