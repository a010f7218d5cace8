import type { Params } from '@/core/http'
import { goHome, goto, type StateName } from '@/core/screens'
import { listScreen } from '@/kit/list'
import { type ToDoCounts, toDoMenu } from '@/domain/menus/toDoMenu'
import { atAnotherStep, batchIds, type BatchState, batchTicks, isRepaired } from './batch'
import { awaitsRepair, type DangerRecord } from '@/domain/danger/dangerRecord'
import { dangerPage, type RowsRequest } from '@/domain/danger/dangerRows'
import { decided } from '@/domain/danger/events'

/** What the lists of a tower's records are opened with; the others need nothing. */
export interface DangerListParams {
  /** The title. */
  appName?: string
  towerId?: string
  /** Everybody's records, not the user's to-dos. This and what follows is for the older list. */
  all?: boolean
  /** The `doListType` of the older list's request. */
  type?: string
  /** Further conditions. */
  params?: Params
  readOnly?: boolean
}

/** Which records a list shows, and what the user can do with them. */
export interface DangerList {
  title?: string
  ask: (opening: DangerListParams) => RowsRequest
  open: (row: DangerRecord) => void
  /** A review that was opened here goes on to the next row, and takes the record that it has decided off this list. */
  tie?: boolean
  /** For a list that is a tab among the to-do lists: of which edition, and the count that its tab shows. */
  toDo?: readonly ['upgraded' | 'first', keyof ToDoCounts]
  /** The screen that decides several of its records at once. */
  batch?: BatchState
  /** The way back leads to the home, wherever the list was opened from. */
  toHome?: boolean
  /** Grades are shown by severity, whatever the deployment does elsewhere. */
  bySeverity?: boolean
}

/** `here` is the state that shows the list, `opening` what it was opened with. */
export function dangerListCtrl(kind: DangerList, here: StateName, opening: DangerListParams) {
  const { batch, toDo, bySeverity } = kind
  const menu = toDo && toDoMenu(toDo[0], here)
  const page = dangerPage(kind.tie)
  const screen = listScreen<DangerRecord>({
    title: kind.title ?? opening.appName ?? '风险记录',
    pages: () => page(kind.ask(opening)),
    open: kind.open,
    ticks: batch && {
      ...batchTicks,
      offered: row => !awaitsRepair(row),
      refuse: (row, [first]) => (first && isRepaired(row) !== isRepaired(first) ? atAnotherStep : undefined),
      actions: records => [{ label: '批量审核', look: 'main', run: () => batchShenhe(batch, records) }],
    },
    back: kind.toHome ? goHome : undefined,
    strip: menu,
  })
  const { list } = screen
  function batchShenhe(state: BatchState, records: DangerRecord[]): void {
    // a record may come back for its next step: a tick that stayed would send it out with the next batch unseen
    screen.ticks!.clear()
    const marked = { records, list: kind.ask(opening) }
    goto(state, { item: batchIds(records), type: isRepaired(records[0]) ? '1' : '2', page: here, marked })
  }
  if (kind.tie) {
    decided.on(id => {
      if (!list.rows.some(row => row.id === id)) return
      list.remove(row => row.id === id)
      if (toDo) menu!.lower(toDo[1])
    })
  }
  return Object.assign(screen, { bySeverity })
}
