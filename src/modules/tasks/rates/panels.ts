import { shallowReactive } from 'vue'
import { daysFrom, formatDay } from '@/core/dates'
import { http, ok, type Params } from '@/core/http'
import { axisChart, pieChart, type Slice } from '@/kit/chart/charts'
import { type Figures, latestFigures } from '@/kit/report/figures'
import { periods } from './assumed'
import type { Figure } from './rates'

/** A row of cells, of which so many are filled; a blank one stands for a kind without any patrol. */
export interface Strip {
  label: string
  value?: Figure
  cells: number
  filled: number
  blank?: boolean
}
export interface PanelFigures extends Figures {
  gauge?: { percent?: number; words: string[] }
  strips?: Strip[]
}
/** Cell k is filled while k is less than the value. */
export const filledCells = (value: number, cells: number) => Math.max(0, Math.min(cells, Math.ceil(value) - 1))

/** A part of a page of statistics with choices of its own, numbered from 1. It loads by itself. */
export function panel(
  title: string,
  choices: readonly string[],
  ask: (choice: number) => Promise<PanelFigures>,
  first = 1,
) {
  const one = shallowReactive({
    title,
    choices,
    chosen: first,
    latest: latestFigures(),
    choose(choice: number) {
      one.chosen = choice
      return one.load()
    },
    load: (): Promise<boolean> => one.latest.load(() => ask(one.chosen), { choices: [choices[one.chosen - 1]] }),
  })
  void one.load()
  return one
}
export type Panel = ReturnType<typeof panel>

export const deptPatrolTJ = <T>(path: string, params: Params) =>
  http<Partial<T> | null>({ method: 'post', url: `/deptPatrolTJ/${path}`, params })

/** The days or months that a period code stands for. */
export function periodText(code: number, now = new Date()) {
  const weekday = (day: number) => formatDay(daysFrom(now, day - (now.getDay() || 7)))
  const month = (index: number) => formatDay(new Date(now.getFullYear(), index)).slice(0, 7)
  const quarter = now.getMonth() - (now.getMonth() % 3)
  return [`${weekday(1)}~${weekday(7)}`, month(now.getMonth()), `${month(quarter)}~${month(quarter + 2)}`][code - 1]
}

export const ring = (name: string, total: Figure | undefined, slices?: Slice[]) =>
  pieChart({ name, slices, middle: `${total ?? 0}\n${name}`, unit: '个', exact: true })

type Lists = `${'benti' | 'langdao' | 'wrj' | 'yiban' | 'yanzhong' | 'weiji' | 'yiji' | 'erji' | 'sanji'}Data`
export type ByUser = Record<Lists, Figure[]> & { userNameData: string[] }
export const defectSeries = { 一般: 'yibanData', 严重: 'yanzhongData', 危急: 'weijiData' } as const
/** One bar for each user. */
export const byUserPanel = (title: string, path: string, whose: Params, series: Record<string, Lists>) =>
  panel(
    title,
    periods,
    async type => {
      const answer = await deptPatrolTJ<ByUser>(path, { type, ...whose })
      const lists = (ok(answer, '1') && answer.t) || {}
      const bars = Object.entries(series).map(([name, member]) => ({ name, data: lists[member] }))
      return {
        period: periodText(type),
        charts: [axisChart({ names: lists.userNameData, stacked: true, series: bars })],
      }
    },
    2,
  )
