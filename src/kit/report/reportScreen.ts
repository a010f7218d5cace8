import { ref } from 'vue'
import { busy } from '@/core/feedback'
import { isRenewing, whenOutdated } from '@/core/renewal'
import { noted } from '@/kit/dates/choices'
import { periodText } from '@/kit/dates/period'
import type { Chooser } from './chooser'
import { latestFigures } from './figures'
import type { ReportTable } from './reportTable'

/**
 * The controller of a report, from its table: `reportTable.ts` has an example, and says what each option does.
 *
 *     attendanceRate: reportState(() => import('./attendanceRate'), 'attendanceRateCtrl') // in `screens.ts`
 *
 * A report with controls of its own has a page around `<ReportPage :screen="screen">`.
 */

/** Runs the table of a report; `modules/statistics/reports/inspectionArrivalAnalysis.ts` is a whole one. */
export function reportScreen(table: ReportTable) {
  const { views, filter, loadsOn, emptiedBy, opensOn = 0 } = table
  const latest = latestFigures()
  const tab = ref(opensOn)

  async function load(at = tab.value) {
    const view = views[at]
    tab.value = at
    if (emptiedBy === 'load') latest.clear()
    const chosen = () => ({
      period: table.period && periodText(table.period),
      choices: [
        view.label,
        ...(view.choosers ?? []).map(chooser => (chooser.chosen?.value ? chooser.chosen.label : undefined)),
        ...(table.choices?.() ?? []),
        filter?.summary(),
      ],
    })
    const conditions = filter?.params() ?? {}
    const ask = () => view.load(conditions)
    const choices = (view.choosers ?? []).map(chooser => noted(chooser, 'chosen'))
    if (table.period) choices.push(table.period.noted())
    const isCovered = () => !table.uncovered && !isRenewing()
    await latest.load(() => (isCovered() ? busy('加载中...', ask) : ask()), chosen, choices)
  }
  function search() {
    if (emptiedBy === 'search') latest.clear()
    return load()
  }
  filter?.onSearch(search)
  table.period?.onChoice(how => {
    // on a new day all reports are renewed
    if (how === 'newDay') return
    if (!loadsOn || (loadsOn === 'tap' && how !== 'turn')) return load()
  })
  void load()
  whenOutdated(latest.renew)

  return {
    table,
    latest,
    get tab() {
      return tab.value
    },
    show(at: number) {
      views[at].tapped?.()
      return load(at)
    },
    load: () => load(),
    search,
    async choose(chooser: Chooser) {
      if (await chooser.choose()) await load()
    },
    pull() {
      table.pull?.()
      return load()
    },
  }
}
export type ReportScreen = ReturnType<typeof reportScreen>
