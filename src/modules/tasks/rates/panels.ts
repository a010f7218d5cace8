import { ref, shallowReactive, watchEffect } from 'vue'
import { daysFrom, formatDay } from '@/core/dates'
import { type Answer, ok, type Params } from '@/core/http'
import { asList } from '@/core/locals'
import { whenOutdated } from '@/core/renewal'
import { type Counted, gradeColor } from '@/domain/statistics/series'
import { axisChart, pieChart, type Slice } from '@/kit/chart/charts'
import { unrefusedBare } from '@/kit/load'
import { type Figures, latestFigures } from '@/kit/report/figures'
import { periods } from './assumed'
import type { Figure } from './rates'

export interface PanelFigures extends Figures {
  gauge?: { percent?: number; words: string[] }
  strips?: { label: string; value?: Figure; cells: number }[]
}

interface PanelOptions {
  /** The choice that the panel opens with, counted from 1. */
  opensOn?: number
  /** The period of the figures, for a page that names it on a button: it is not written above the figures again. */
  period?: (choice: number) => string
}
/**
 * A part of a page of statistics. The user makes one of its choices, which are counted from 1, and `ask` loads the
 * figures for that.
 */
export function panel(
  title: string,
  choices: readonly string[],
  ask: (choice: number) => Promise<PanelFigures>,
  { opensOn = 1, period }: PanelOptions = {},
) {
  const part = shallowReactive({
    title,
    choices,
    chosen: opensOn,
    latest: latestFigures(),
    /** Runs at each tap on a choice, before its figures are loaded. */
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
  whenOutdated(part.latest.renew)
  return part
}
export type Panel = ReturnType<typeof panel>

/**
 * Returns a function for the panels that are shown by now. A panel waits until the one above it has its figures, which
 * would otherwise push it away while the user taps on it.
 */
export function inTurn(panels: readonly Panel[]) {
  const shown = ref(1)
  const hasSettled = ({ latest }: Panel) => !!latest.figures || latest.failed
  watchEffect(() => {
    while (shown.value < panels.length && hasSettled(panels[shown.value - 1])) shown.value++
  })
  return () => panels.slice(0, shown.value)
}

export const deptPatrolTJ = <T>(path: string, params: Params) =>
  unrefusedBare<Answer<Partial<T>>>({ method: 'post', url: `/deptPatrolTJ/${path}`, params })

/** The days or months that one of the `periods` covers; `code` is its place there, from 1. */
export function periodText(code: number, now = new Date()) {
  const weekday = (day: number) => formatDay(daysFrom(now, day - (now.getDay() || 7)))
  const month = (index: number) => formatDay(new Date(now.getFullYear(), index)).slice(0, 7)
  const firstOfQuarter = now.getMonth() - (now.getMonth() % 3)
  const thisWeek = `${weekday(1)}~${weekday(7)}`
  const thisQuarter = `${month(firstOfQuarter)}~${month(firstOfQuarter + 2)}`
  return [thisWeek, month(now.getMonth()), thisQuarter][code - 1]
}

export const ring = (name: string, total: Figure | undefined, slices?: Slice[]) =>
  pieChart({
    name,
    slices: asList(slices).map(slice => ({ name: slice.name, value: slice.value, color: gradeColor(slice.name) })),
    middle: `${total ?? '—'}\n${name}`,
    unit: '个',
    exact: true,
  })

type ByUser = Record<Counted['member'], unknown[]> & { userNameData: string[] }
/** A panel with a bar for each user. */
export const byUserPanel = (title: string, path: string, params: Params, series: Counted[]) =>
  panel(
    title,
    periods,
    async type => {
      const answer = await deptPatrolTJ<ByUser>(path, { type, ...params })
      const { t = {} } = answer
      const lists: Partial<ByUser> = ok(answer, '1') ? t : {}
      const bars = series.map(({ name, member, color }) => ({ name, color, data: lists[member] }))
      return {
        period: periodText(type),
        charts: [axisChart({ names: lists.userNameData, stacked: true, series: bars })],
      }
    },
    { opensOn: 2 },
  )
