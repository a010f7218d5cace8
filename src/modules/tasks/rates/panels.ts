import { ref, shallowReactive, watchEffect } from 'vue'
import { daysFrom, formatDay } from '@/core/dates'
import { http, ok, type Params } from '@/core/http'
import { asList } from '@/core/locals'
import { type Counted, gradeColor } from '@/domain/statistics/series'
import { axisChart, pieChart, type Slice } from '@/kit/chart/charts'
import { type Figures, latestFigures } from '@/kit/report/figures'
import { periods } from './assumed'
import type { Figure } from './rates'

export interface PanelFigures extends Figures {
  gauge?: { percent?: number; words: string[] }
  strips?: { label: string; value?: Figure; cells: number }[]
}

interface PanelOptions {
  /** The choice that it opens on. */
  first?: number
  /** The period, where a control of the panel names it: the figures then do not repeat it. */
  period?: (choice: number) => string
}
/** A part of a page of statistics with choices of its own, numbered from 1. It loads by itself. */
export function panel(
  title: string,
  choices: readonly string[],
  ask: (choice: number) => Promise<PanelFigures>,
  { first = 1, period }: PanelOptions = {},
) {
  const part = shallowReactive({
    title,
    choices,
    chosen: first,
    latest: latestFigures(),
    /** Told of each tap on a choice, before its figures are asked for. */
    onChoice: undefined as (() => unknown) | undefined,
    choose(choice: number) {
      part.onChoice?.()
      part.chosen = choice
      return part.load()
    },
    load: (): Promise<boolean> =>
      part.latest.load(
        () => ask(part.chosen),
        () => ({ period: period?.(part.chosen), choices: [choices[part.chosen - 1]] }),
      ),
  })
  void part.load()
  return part
}
export type Panel = ReturnType<typeof panel>

/** Panels one below the other: each waits for the figures above it, which would push it away from under the finger. */
export function inTurn(panels: readonly Panel[]) {
  const shown = ref(1)
  const hasSettled = ({ latest }: Panel) => !!latest.figures || latest.failed
  watchEffect(() => {
    while (shown.value < panels.length && hasSettled(panels[shown.value - 1])) shown.value++
  })
  return () => panels.slice(0, shown.value)
}

export const deptPatrolTJ = <T>(path: string, params: Params) =>
  http<Partial<T>>({ method: 'post', url: `/deptPatrolTJ/${path}`, params })

/** The days or months that a period code stands for. */
export function periodText(code: number, now = new Date()) {
  const weekday = (day: number) => formatDay(daysFrom(now, day - (now.getDay() || 7)))
  const month = (index: number) => formatDay(new Date(now.getFullYear(), index)).slice(0, 7)
  const quarter = now.getMonth() - (now.getMonth() % 3)
  return [`${weekday(1)}~${weekday(7)}`, month(now.getMonth()), `${month(quarter)}~${month(quarter + 2)}`][code - 1]
}

export const ring = (name: string, total: Figure | undefined, slices?: Slice[]) =>
  pieChart({
    name,
    slices: asList(slices).map(slice => ({ name: slice.name, value: slice.value, color: gradeColor(slice.name) })),
    middle: `${total ?? 0}\n${name}`,
    unit: '个',
    exact: true,
  })

type ByUser = Record<Counted['member'], unknown[]> & { userNameData: string[] }
/** One bar for each user. */
export const byUserPanel = (title: string, path: string, whose: Params, series: Counted[]) =>
  panel(
    title,
    periods,
    async type => {
      const answer = await deptPatrolTJ<ByUser>(path, { type, ...whose })
      const lists: Partial<ByUser> = (ok(answer, '1') && answer.t) || {}
      const bars = series.map(({ name, member, color }) => ({ name, color, data: lists[member] }))
      return {
        period: periodText(type),
        charts: [axisChart({ names: lists.userNameData, stacked: true, series: bars })],
      }
    },
    { first: 2 },
  )
