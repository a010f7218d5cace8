import type { Params } from '@/core/http'
import { back, goto, type StateName } from '@/core/screens'
import { renewOnReturn } from '@/kit/list/renewOnReturn'
import { type ToDoCounts, toDoMenu } from '@/domain/menus/toDoMenu'
import type { DangerRecord } from './dangerRecord'
import { dangerRows, type RowsRequest } from './dangerRows'
import { decided } from './events'
import { type BatchState, rowMarks } from './rowMarks'

/** What the lists of a tower's records are opened with; the others need nothing. */
export interface DangerListParams {
  /** The title. */
  appName?: string
  towerId?: string
  /** The older list: everybody's records, not the user's to-dos; its `doListType`; and further conditions. */
  all?: boolean
  type?: string
  params?: Params
  readOnly?: boolean
}

/** Which records a list shows, and what the user can do with them. */
export interface DangerList {
  title?: string
  ask: (given: DangerListParams) => RowsRequest
  open: (row: DangerRecord) => void
  /** Reviews take their records out of this list, and go on to the next one of it. */
  tie?: boolean
  /** It is a tab of the to-do lists, with this count. */
  toDo?: readonly ['upgraded' | 'first', keyof ToDoCounts]
  /** The screen that decides several of its records at once. */
  batch?: BatchState
  /** The way back leads to the home, wherever the list was opened from. */
  toHome?: boolean
  /** Grades are shown by severity, whatever the deployment does elsewhere. */
  bySeverity?: boolean
}

/** `here` is the state that shows the list, `given` what it was opened with. */
export function dangerListCtrl(kind: DangerList, here: StateName, given: DangerListParams) {
  const menu = kind.toDo && toDoMenu(kind.toDo[0], here)
  if (kind.tie) {
    decided.on(id => {
      if (!list.rows.some(row => row.id === id)) return
      list.remove(row => row.id === id)
      if (kind.toDo) menu!.lower(kind.toDo[1])
    })
  }
  const list = dangerRows(() => kind.ask(given), { goesOn: kind.tie })
  const marks = kind.batch ? rowMarks({ rows: () => list.rows }) : undefined
  const expectChange = renewOnReturn(list)
  return {
    title: kind.title ?? given.appName ?? '风险记录',
    list,
    menu,
    marks,
    bySeverity: kind.bySeverity,
    gotoDetail: kind.open,
    goBack: kind.toHome ? () => goto('index') : back,
    batchShenhe() {
      const item = marks!.ids()
      if (!item) return
      expectChange()
      goto(kind.batch!, { item, type: '2', page: here })
    },
  }
}
