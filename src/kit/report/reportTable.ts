import type { Params } from '@/core/http'
import type { Period } from '@/kit/dates/period'
import type { ListFilter } from '@/kit/filter/listFilter'
import type { Chooser } from './chooser'
import type { Figures } from './figures'

/** All that a report can say about itself; `reportScreen` runs it. */
export interface ReportTable {
  title: string
  /** Several are tabs; a tap loads, also one on the tab that is shown. */
  views: readonly View[]
  /** The place of the view that it opens with, when not the first. */
  opensOn?: number

  /** `monthStrip()`, `weekStrip()` or `dayRange()`. A getter may change to another, whose choices it then loads itself. */
  readonly period?: Period
  /** What of the period loads, when not every choice: taps but no turns of a strip, or the button "查询" beside a range. */
  loadsOn?: 'tap' | 'search'
  /** `listFilter(conditions)`: a search loads. */
  filter?: ListFilter
  /** What the page's own controls have chosen, for the caption of the figures. */
  choices?: () => string[]

  /** No overlay covers the screen during a load. */
  uncovered?: boolean
  /** The old figures go when a load begins: any, or that of a search. Otherwise they stay, also after a failure. */
  emptiedBy?: 'load' | 'search'
  /** A pull loads again, after this. Without it there is no pull. */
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
