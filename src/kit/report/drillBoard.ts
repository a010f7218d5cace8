import { shallowReactive } from 'vue'
import { busy, showToastTop } from '@/core/feedback'
import { whenOutdated } from '@/core/renewal'
import { noted } from '@/kit/dates/choices'
import type { DayRange } from '@/kit/dates/dayRange'
import { periodText } from '@/kit/dates/period'
import { together } from '@/kit/load/together'
import type { Chooser } from './chooser'
import { type Figures, latestFigures } from './figures'

/**
 * A board: a chart of units, and below it panels of figures. A tap on a unit narrows the panels to that unit.
 *
 *     drillBoard({
 *       title: '在线率统计',
 *       period,
 *       whole: '全省',
 *       top: async () => ({ charts: [axisChart({ names, series })], units: [{ id: 'c-1', name: '泉城公司' }] }),
 *       panels: [{ label: '按月', load: async unitId => ({ charts: [await monthsOf(unitId)] }) }],
 *     })
 *
 * `modules/statistics/boards/onLineRateStatistics.ts` is a whole one, `boardState` its row in `screens.ts`.
 */

/** A company or a department: one name of the upper chart. */
export interface Unit {
  id?: string
  name: string
}
type TopFigures = Figures & { units: Unit[] }
/** All that a board can say about itself. `kind` is the place of the chosen one of `kinds`. */
interface BoardTable {
  title: string
  /** The days that the figures are of. Other days count from the next search or tap on a unit. */
  period: DayRange
  /** What the panels are of while no unit is tapped: "全省". */
  whole: string
  /** Tabs above all, for what is counted. */
  kinds?: readonly string[]
  choosers?: readonly Chooser[]
  /** The chart of the units, and the units in its order. */
  top: (kind: number) => Promise<TopFigures>
  panels: readonly { label: string; load: (unitId: string | undefined, kind: number) => Promise<Figures> }[]
  /** A tap on a unit turns to the first panel, as a search does. */
  unitTurnsBack?: boolean
}

/** Runs the table of a board. Each of its requests stands and fails by itself. */
export function drillBoard(table: BoardTable) {
  const state = shallowReactive({ kind: 0, tab: 0, unit: undefined as Unit | undefined })
  const top = latestFigures<TopFigures>()
  const panels = table.panels.map(() => latestFigures())

  const conditionsOf = (unitName?: string) => () => ({
    of: unitName,
    period: periodText(table.period),
    choices: [table.kinds?.[state.kind], ...(table.choosers ?? []).map(({ chosen }) => chosen?.value && chosen.label)],
  })
  const choices = () => [table.period.noted(), ...(table.choosers ?? []).map(chooser => noted(chooser, 'chosen'))]
  const loadTop = () => top.load(() => table.top(state.kind), conditionsOf(), choices())
  const loadPanel = (at: number) =>
    panels[at].load(
      () => table.panels[at].load(state.unit?.id, state.kind),
      conditionsOf(state.unit?.name ?? table.whole),
      choices(),
    )
  const loadPanels = () => panels.map((_, at) => loadPanel(at))
  const covered = (loads: Promise<unknown>[]) => busy('加载中...', () => together(loads))

  function search() {
    Object.assign(state, { tab: 0, unit: undefined })
    return covered([loadTop(), ...loadPanels()])
  }
  void search()
  whenOutdated(() => Promise.all([top, ...panels].map(({ renew }) => renew())))

  return {
    table,
    state,
    top,
    panels,
    search,
    loadTop,
    loadPanel,
    showKind(kind: number) {
      state.kind = kind
      return search()
    },
    async choose(chooser: Chooser) {
      if (await chooser.choose()) await search()
    },
    async narrowTo(index: number) {
      const unit = top.figures?.units[index]
      // without its id the figures of the whole would stand under its name
      if (!unit?.id) return showToastTop('该单位没有可查看的明细')
      state.unit = unit
      if (table.unitTurnsBack) state.tab = 0
      await covered(loadPanels())
    },
  }
}
export type DrillBoard = ReturnType<typeof drillBoard>
