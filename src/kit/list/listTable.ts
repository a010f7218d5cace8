import type { confirm } from '@/core/feedback'
import type { Params } from '@/core/http'
import type { Period } from '@/kit/dates/period'
import type { ListFilter } from '@/kit/filter/listFilter'
import type { Strip } from '@/kit/screen/strip'
import type { TickRules } from '@/kit/ticks/ticks'
import type { Brought } from './pagedList'

/**
 * All that a list screen can say about itself; `listScreen` runs it, `ListPage.vue` draws it. Its functions may read
 * reactive state.
 *
 *     listScreen<Task>({
 *       title: '任务列表',
 *       tabs: { items: [{ code: '0', label: '待办' }, { code: '1', label: '已办' }] },
 *       pages: ({ pageNo, tab }) => serverPage(pageNo, { ...request(tab), success: '0', paging: counted(8) }),
 *       row: task => ({ title: task.name, right: spokenTime(task.planDate) }),
 *       open: task => gotoDetail('taskDetail', task),
 *       buttons: () => [{ label: '新增任务', look: 'main', run: () => goto('addTask') }],
 *     })
 */
export interface ListTable<R> {
  title: string | (() => string)
  /** One page of rows: `serverPage(...)`, or any rows at all, those of the local database for instance. */
  pages: (asked: Asked) => Promise<Brought<R>>
  /** A further page takes the place of the one before. None is asked for while a search or `shows` hides some rows. */
  replaces?: boolean
  /** `row => row.id`: a row that comes again, for example on a later page, is not listed twice. */
  key?: (row: R) => unknown
  /** A line above the rows: what they are narrowed to, where neither the title nor the filter says it. */
  note?: (conditions: Params) => string | false | undefined
  /** What the page says when the list has no rows, where there is more to say than that. */
  empty?: string
  /**
   * A return, a pause and a new day load the rows and the counts again, as colleagues or screens that open from here may
   * have changed them. `false` is for a list with a rule of its own.
   */
  renewsOnReturn?: false
  /** What else a pull asks for, beside the rows. */
  pulled?: () => unknown
  /** Replaces what a pull does. */
  pull?: () => Promise<void>

  tabs?: Tabs<R>
  search?: Search<R>
  /** `listFilter(conditions)`: a search starts the list again. */
  filter?: ListFilter
  /** The tabs that have the filter, when not all. */
  filtered?: (tab: string) => boolean
  /** Which of the loaded rows are listed, for a choice that needs no request: `plan => plan.level === chosen.level`. */
  shows?: (row: R) => boolean
  /** `weekStrip()`, `monthStrip()` or `dayRange()`: a choice starts the list again. */
  period?: Period

  /** Left out where the page draws the whole row. */
  row?: (row: R, tab: string) => RowLook
  /** What a tap on a row does; without it, the tap ticks the row. */
  open?: (row: R, tab: string) => unknown
  /** What decisions on a row depend on, where other members of it change by themselves, such as its distance. */
  standing?: (row: R) => unknown
  /** The buttons of a row. */
  actions?: (row: R, tab: string) => Actions
  ticks?: ListTicks<R>
  /** The buttons at the foot: adding, mostly. */
  buttons?: (tab: string) => Actions
  /** Tabs at the foot that lead to other lists. */
  strip?: Strip | false
  /** The button beside the title. */
  corner?: () => Action | undefined
  /** Replaces the way back. */
  back?: () => unknown
}

/** What the user has chosen when a page is asked for. */
export interface Asked {
  /** From 1. */
  pageNo: number
  tab: string
  /** The search field, as it was typed. */
  text: string
  /** The filter's conditions, as a request sends them. */
  conditions: Params
}

export interface Tab {
  code: string
  label: string
  /** The records that it counts wait for the user: the figure is red. */
  due?: boolean
}
/** By the code of the tab. */
export type Counts = Record<string, number | string | undefined>
export interface Tabs<R> {
  items: readonly Tab[]
  /** The context's member that remembers the tab; without it the list opens on the first. */
  kept?: string
  /** The tab that it opens on when none is remembered. */
  first?: string
  /** A finger that wipes across the rows turns to the next tab. */
  swipes?: true
  /**
   * Asked when the first page has come, and when an action has removed rows. Tabs that the answer does not name keep
   * their count.
   */
  counts?: (rows: R[], tab: string) => Counts | undefined | Promise<Counts | undefined>
  /** A count of 0 is shown too. */
  showsZero?: boolean
  /** The tab that a search by the filter leads to, whichever was open. */
  searched?: string
  /** Runs at each tap on a tab, also the one that is open, before it loads. */
  tapped?: (tab: string) => void
}

/** The server is asked when the user pauses in typing, unless `onEnter` or `finds` says otherwise. */
export interface Search<R> {
  placeholder: string
  /** The server is asked by the keyboard's search key only. */
  onEnter?: boolean
  /**
   * With `onEnter`: what is said when the search key is tapped without a text. The rows are then taken away, and a pull
   * brings them back.
   */
  missing?: string
  /** With `onEnter`: the server finds nothing without a text, so emptying the field does not load the list again. */
  needed?: boolean
  /** Replaces what the keyboard's search key does. */
  run?: () => Promise<void>
  /** Whether a loaded row is found; no server is asked: `(row, text) => contains(row.name, text)`. */
  finds?: (row: R, text: string, tab: string) => boolean
}

export interface Grade {
  text: string
  tone?: 'mild' | 'warn' | 'bad'
}
/** What a row shows; `Row.vue` draws it. */
export interface RowLook {
  title?: string
  /** What it is rated as, ahead of the title: 危急, 一般. */
  grade?: Grade
  /** The user has not read it yet: a dot stands ahead of the title. */
  unread?: boolean
  /** A short text beside the title, a time mostly. */
  right?: string
  /**
   * Colours the text at the right: something is wrong, wants attention, or is done. `main` is what the user chooses a
   * row by, such as the distance of a tower.
   */
  tone?: 'bad' | 'warn' | 'good' | 'main'
  /** Below the title; empty ones are left out. */
  lines?: (string | undefined | false)[]
  /** The page puts buttons or players of its own into the row. */
  withControls?: boolean
  /** The row has no arrow, because a tap opens nothing: the tap ticks the row, or plays what is in it. */
  opensNothing?: boolean
  /** A colour that marks the row at its edge. */
  edge?: string
}

/**
 * A button. One that belongs to rows, and asks something, destroys something or changes the list, decides on them: it
 * only runs while they are as the user has read them.
 */
export interface Action {
  label: string
  /**
   * `main` is the next step, `minor` a lesser one, `danger` destroys something. `aside` stands small at the right of a
   * row, where the rest of the line can still be tapped to open it. Without a look it is a plain button.
   */
  look?: 'main' | 'minor' | 'aside' | 'danger'
  icon?: string
  /** The action cannot work yet, and a tap says why. */
  pale?: boolean
  /**
   * Asked before it runs. A function asks for more than a yes, such as a reason: `run` gets what it returns, and does not
   * run without.
   */
  confirm?: readonly [...Parameters<typeof confirm>] | (() => Promise<unknown>)
  // a method, so that it can name the type of what `confirm` returns
  run(answer?: unknown): unknown
  /** When `run` has returned true: the list is loaded again, or the rows that the action was for leave it. */
  after?: 'reload' | 'remove'
}
/** An action that is not offered is `false`: `mayDelete && { label: '删除', ... }`. */
export type Actions = readonly (Action | false | undefined)[]

export interface ListTicks<R> extends TickRules<R> {
  /** Which rows can be ticked, when not all. */
  offered?: (row: R, tab: string) => boolean
  /** Rows that a search on the phone hides stay chosen, and "全选" takes them too. */
  hiddenToo?: boolean
  /** There is no "全选". */
  withoutAll?: boolean
  /** What "全选" is called while all are ticked: "取消全选". */
  untickAll?: string
  /** What can be done with the ticked rows; without any action the bar is not shown. */
  actions: (chosen: R[], tab: string) => Actions
  /** Runs in place of an action while nothing is ticked; without it each action says so for itself. */
  none?: () => unknown
}
