import type { Params } from '@/core/http'
import type { Period } from '@/kit/dates/period'
import type { ListFilter } from '@/kit/filter/listFilter'
import type { Strip } from '@/kit/screen/strip'
import type { Chooser } from './chooser'
import type { Figures } from './figures'

/**
 * All that a report can say about itself; `reportScreen` runs it, `ReportPage.vue` draws it.
 *
 *     const period = monthStrip()
 *     return reportScreen({
 *       title: '到位率统计',
 *       period,
 *       views: [{ label: '按班组', load: async () => figuresOf(await teamRates(period.yearMonth)) }],
 *     })
 *
 * where `figuresOf` makes `{ charts: [axisChart({ ... })], table: tableOf(rows, columns) }` of an answer.
 */
export interface ReportTable {
  title: string
  /** Several are tabs; a tap loads, also one on the tab that is shown. */
  views: readonly View[]
  /** The place of the view that it opens with, when not the first. */
  opensOn?: number

  /**
   * `monthStrip()`, `weekStrip()` or `dayRange()`: a choice loads. If a getter later returns another period than at
   * first, a choice in that one loads only by its own `changed`.
   */
  readonly period?: Period
  /**
   * Which choices of days load, when not all. "tap": all but a turn of the strip. "search": none; instead, the button
   * "查询" beside the range loads.
   */
  loadsOn?: 'tap' | 'search'
  /** `listFilter(conditions)`: a search loads. */
  filter?: ListFilter
  /** Tabs at the foot that lead to other reports. */
  strip?: Strip | false
  /** What the page's own controls have chosen, for the caption of the figures. */
  choices?: () => string[]

  /** The screen can be used during a load: no overlay covers it. */
  uncovered?: boolean
  /**
   * The old figures go when any load begins, or at each search. Without it they stay while the same period and choices
   * are loaded again; for others they always go.
   */
  emptiedBy?: 'load' | 'search'
  /** Runs at a pull, before the report loads again. Without it the report cannot be pulled. */
  pull?: () => void
}

export interface View {
  label?: string
  /** Buttons above its figures; a choice loads. Views may share them. */
  choosers?: readonly Chooser[]
  /** Runs when its tab is tapped, before it loads. */
  tapped?: () => void
  /**
   * Asks, and says what the answer comes to. It reads the period before it waits, so that a tap on a row asks for the
   * period of that row. `conditions` are the filter's, as a request sends them.
   */
  load: (conditions: Params) => Promise<Figures>
}
