import { shallowReactive } from 'vue'
import { asList } from '@/core/locals'
import type { Drawing } from '@/kit/chart/charts'
import type { AsNoted } from '@/kit/dates/choices'
import { orNothing } from '@/kit/load/orNothing'
import type { Column, Tap } from '@/kit/table/columns'

/** What is drawn for one answer, from top to bottom. */
export interface Figures {
  /** The period that they are of, when not the chosen one. */
  period?: string
  /** What else they are narrowed to, without the user's having chosen it. */
  narrowedTo?: string
  /** What 100% is in their rates: several reports show a rate for the same team, each of something else. */
  shareOf?: string
  /** A few large numbers; one without a value shows a dash. */
  summary?: readonly (readonly [label: string, value: string | number | null | undefined])[]
  charts?: readonly Drawing[]
  /** Made by `tableOf`. */
  table?: Table
}
export interface Table {
  rows: readonly unknown[]
  columns: readonly Column<unknown>[]
  tap?: Tap<unknown>
  /** Says what a tap leads to. */
  hint?: string
}
/** Rows of any kind with their columns; what is no list has no rows. */
export const tableOf = <R>(
  rows: readonly R[] | null | undefined,
  columns: readonly Column<R>[],
  taps: { tap?: Tap<R>; hint?: string } = {},
) => ({ rows: asList(rows), columns, ...taps }) as Table

/** The conditions of a load, in the user's words. */
interface Conditions {
  /** Shown by the controls, like `choices`: `note` repeats the two only when the controls have changed since. */
  period?: string
  choices?: readonly (string | undefined)[]
  /** The unit that they are of, which no control above them names. */
  of?: string
}
const joined = (...parts: (string | undefined)[]) => parts.filter(Boolean).join(' · ')

/**
 * The figures of the newest load, and what they are of. They stand while they are loaded again. A load for other
 * conditions clears them first; where only the controls have changed, `note` says what they are of. `FiguresPanel.vue`
 * draws them. A report has one of these; a board has one for each panel that loads by itself.
 */
export function latestFigures<F extends Figures = Figures>() {
  /** Stands for the newest load. */
  let newest: object | undefined
  /** What that load was for, in words. */
  let askedFor = ''
  let repeat = async () => false
  const latest = shallowReactive({
    figures: undefined as F | undefined,
    /** All that the figures are of. */
    caption: '',
    /**
     * What is written above them: the part of the caption that the controls do not show; the whole caption, once
     * something else is chosen there.
     */
    note: () => '',
    loading: false,
    failed: false,
    /**
     * Returns false when a later load has overtaken it. `choices` are those that `ask` and `chosen` read: a renewal
     * asks by them again, whatever has been chosen since.
     */
    load(ask: () => Promise<F>, chosen: () => Conditions = () => ({}), choices: readonly AsNoted[] = []) {
      const run = () => show(ask, chosen)
      repeat = () => choices.reduce((work, asNoted) => () => asNoted(work), run)()
      const { period, choices: words = [], of } = chosen()
      const conditions = joined(period, ...words, of)
      if (conditions !== askedFor) latest.clear()
      askedFor = conditions
      Object.assign(latest, { loading: true, failed: false })
      return run()
    },
    /** Repeats the last load, for `whenOutdated`: what is shown stands until the new is there, and says if it fails. */
    renew: () => orNothing(repeat()),
    clear: () => void Object.assign(latest, { figures: undefined, caption: '', note: () => '' }),
  })

  async function show(ask: () => Promise<F>, chosen: () => Conditions) {
    const thisLoad = {}
    newest = thisLoad
    // read anew whenever `note` is drawn: something else may be chosen by then
    const conditions = () => joined(chosen().period, ...(chosen().choices ?? []))
    const { period, choices = [], of } = chosen()
    const askedConditions = conditions()
    try {
      const figures = await ask()
      if (thisLoad !== newest) return false
      askedFor = joined(askedConditions, of)
      const { narrowedTo, shareOf } = figures
      const caption = joined(figures.period ?? period, of, ...choices, narrowedTo, shareOf)
      const isStillChosen = () => conditions() === askedConditions
      const note = () => (isStillChosen() ? joined(figures.period, of, narrowedTo, shareOf) : caption)
      Object.assign(latest, { figures, caption, note, loading: false, failed: false })
      return true
    } catch (failure) {
      if (thisLoad === newest) Object.assign(latest, { failed: true, loading: false })
      throw failure
    }
  }
  return latest
}
export type LatestFigures = ReturnType<typeof latestFigures>
