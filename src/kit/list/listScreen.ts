import { computed, reactive } from 'vue'
import { remembered } from '@/core/context'
import { alert, confirm, loading, notice } from '@/core/feedback'
import { whenOutdated } from '@/core/renewal'
import type { Period } from '@/kit/dates/period'
import type { ListFilter } from '@/kit/filter/listFilter'
import { sortedJson } from '@/kit/form/compare'
import { unlessLost } from '@/kit/load/unlessLost'
import { type Ticks, ticks } from '@/kit/ticks/ticks'
import type { Action, Asked, Counts, ListTable, RowLook, Tab, Tabs } from './listTable'
import { pagedList, type PagedListOf } from './pagedList'
import { whenErased, whenTyped } from './whenTyped'

/**
 * The controller of a list screen, from its table: `listTable.ts` has an example, and says what each option does.
 *
 *     signList: listState(() => import('./signList'), 'signListCtrl') // in `screens.ts`: drawn by `ListPage.vue`
 *
 * A list whose rows are more than a title and lines has a page of its own, around `<ListPage :screen="screen">`.
 */

/** A button as the page draws it. */
export interface ListButton extends Pick<Action, 'label' | 'look' | 'icon' | 'pale'> {
  tap(): Promise<void>
}
/** What `ListPage.vue` draws, and a test can use in its place. */
export interface ListScreen<R> {
  readonly table: ListTable<R>
  readonly title: string
  readonly list: PagedListOf<R>
  /** The rows that are shown: those of the list, less what a search on the phone hides. */
  readonly rows: R[]
  readonly tabs: readonly Tab[]
  readonly tab: string
  readonly counts: Counts
  readonly filter?: ListFilter
  readonly period?: Period
  readonly ticks?: Ticks<R>
  /** While true, a return to the app on the same day loads no new rows: they could push ticked ones off the pages. */
  hasTicks(): boolean
  /** The line above the rows. */
  readonly note: string | false | undefined
  /** What stands in place of the rows when there are none. */
  readonly empty: string
  /** What stands in the search field. */
  text: string
  /** What stands beside a tab's name. */
  badge(tab: string): string
  show(tab: string): Promise<void>
  /** Turns to the tab without loading its rows, right before another screen opens: the return loads them. */
  turnTo(tab: string): void
  /** Loads the first page for what is chosen now, without the old rows and their ticks. */
  restart(): Promise<void>
  /** The search key of the keyboard. */
  search(): Promise<void>
  /** Loads the first page again, while the rows stand. */
  pull(): Promise<void>
  look(row: R): RowLook
  /**
   * Whether the rows still are as the user has read them, which may have been before lunch: they are read again. Where
   * a colleague has changed or decided one, the user is told, and taps once more if he still wants to. Buttons ask this
   * by themselves (see `Action`); a `saving` does in its `prepare`, once it has settled what was sent before.
   */
  areAsShown(rows: readonly R[]): Promise<boolean>
  /** Runs an action on a row as its buttons do: for one that stands in a menu. */
  act(action: Action, row: R): Promise<void>
  /** A tap on the row. */
  open(row: R): Promise<void>
  actions(row: R): ListButton[]
  tickActions(): ListButton[]
  buttons(): ListButton[]
  corner(): ListButton | undefined
}

/** Runs the table of a list screen; `modules/home/signList.ts` is a short one. */
export function listScreen<R>(table: ListTable<R>): ListScreen<R> {
  const { tabs, search, filter, period } = table
  const state = reactive({ tab: firstTab(tabs), text: '' })
  const counts = reactive<Counts>({})
  /** What the shown rows were searched by. Further pages go on with it, whatever has been typed or reset since. */
  let searched: Pick<Asked, 'text' | 'conditions'> = { text: '', conditions: {} }
  const filterOfTab = () => (!table.filtered || table.filtered(state.tab) ? filter : undefined)

  const list: PagedListOf<R> = pagedList<R>(
    (pageNo, isAgain) => {
      if (pageNo === 1 && !isAgain) searched = { text: state.text, conditions: filterOfTab()?.params() ?? {} }
      return table.pages({ pageNo, tab: state.tab, ...searched })
    },
    {
      key: table.key,
      replaces: table.replaces,
      /** Whether the next page is wanted, now that the end of the rows is in sight. */
      goesOn() {
        // a further page that comes below the rows takes nothing away
        if (!table.replaces) return true
        // while a search on the phone or `shows` hides rows, the next page would take away what is found on this one
        const isWhole = rows.value.length === list.rows.length
        // where `shows` leaves nothing of a page, the next one comes by itself
        const isPassedOver = !rows.value.length && !state.text.trim()
        return isWhole || isPassedOver
      },
      renewed: rows => void count(rows),
    },
  )
  const rows = computed(() => {
    const text = state.text.trim()
    const shown = table.shows ? list.rows.filter(table.shows) : list.rows
    return text && search?.finds ? shown.filter(row => search.finds!(row, text, state.tab)) : shown
  })
  function tickableRows() {
    const listed = table.ticks?.hiddenToo ? list.rows : rows.value
    return listed.filter(row => table.ticks?.offered?.(row, state.tab) ?? true)
  }
  const rowTicks = table.ticks && ticks(tickableRows, table.ticks)

  async function count(rows: R[]) {
    Object.assign(counts, await tabs?.counts?.(rows, state.tab))
  }
  function untick() {
    if (!table.ticks?.lasting) rowTicks?.clear()
  }
  function restart() {
    untick()
    return list.restart()
  }
  /** After an action on some rows: the user goes on at the same place. Until then he cannot tap the outdated rows. */
  async function renewInPlace() {
    untick()
    await loading(list.renew).finally(() => {
      if (list.failed) list.rows = []
    })
  }
  function turnTo(tab: string) {
    state.tab = tab
    if (tabs?.kept) remembered[tabs.kept] = tab
  }
  filter?.onSearch(() => {
    state.tab = tabs?.searched ?? state.tab
    return restart()
  })
  period?.onChoice(restart)
  if (search && !search.finds && !search.onEnter) {
    whenTyped(
      () => state.text,
      () => {
        if (state.text !== searched.text) return restart()
      },
    )
  }
  if (search?.onEnter && !search.needed) {
    whenErased(
      () => state.text,
      () => searched.text,
      restart,
    )
  }
  const hasTicks = () => !!rowTicks?.chosen.length
  if (table.renewsOnReturn !== false) whenOutdated(() => list.renew(), hasTicks)

  const idOf = (row: R) => table.key?.(row) ?? (row as { id?: unknown }).id
  const isSame = (one: R, other: R) => one === other || (idOf(one) !== undefined && idOf(one) === idOf(other))
  const standing = (row: R) => sortedJson(table.standing?.(row) ?? row)
  async function areAsShown(rows: readonly R[]) {
    const seen = rows.map(standing)
    let changed: readonly R[] = []
    function areFound(now: R[]) {
      const texts = new Set(now.map(standing))
      changed = rows.filter((_, at) => !texts.has(seen[at]))
      return !changed.length
    }
    if ((await loading(() => unlessLost(list.stillHolds(rows, areFound)))) ?? true) return true
    if (rowTicks) rowTicks.keys = rowTicks.keys.filter(key => !changed.some(row => table.ticks!.key(row) === key))
    const ofSeveral = `所选${rows.length}条中有${changed.length}条刚有变化，已取消勾选，请核对后再操作。`
    void alert('提示', rows.length > 1 ? ofSeveral : '该记录刚有变化，请核对后再操作。')
    return false
  }
  /** The actions that are under way: a second tap on one of them sends nothing twice. */
  const running = new Set<string>()
  async function perform({ label, look, confirm: question, run, after }: Action, ownRows?: readonly R[]) {
    if (running.has(label)) return
    running.add(label)
    try {
      const answer = typeof question === 'function' ? await question() : !question || (await confirm(...question))
      if (!answer) return
      // what asks nothing, destroys nothing and leaves the list as it is only opens a screen
      const decides = !!question || !!after || look === 'danger'
      if (decides && ownRows && !(await areAsShown(ownRows))) return
      const isDone = await run(answer)
      if (!isDone) return
    } finally {
      running.delete(label)
    }
    if (after === 'reload') await (ownRows ? renewInPlace() : restart())
    if (after === 'remove') {
      list.remove(row => !!ownRows?.some(own => isSame(own, row)))
      await count(list.rows)
    }
  }
  /** `ownRows` are those that the actions are for. */
  const asButtons = (actions: readonly (Action | false | undefined)[] = [], ownRows?: readonly R[]) =>
    actions.flatMap((action): ListButton[] => {
      if (!action) return []
      const { label, look, icon, pale } = action
      return [{ label, look, icon, pale, tap: () => perform(action, ownRows) }]
    })

  const screen: ListScreen<R> = {
    table,
    list,
    counts,
    get filter() {
      return filterOfTab()
    },
    period,
    ticks: rowTicks,
    hasTicks,
    tabs: tabs?.items ?? [],
    get title() {
      return typeof table.title === 'string' ? table.title : table.title()
    },
    get rows() {
      return rows.value
    },
    get note() {
      return table.note?.(filterOfTab()?.params() ?? {})
    },
    get empty() {
      // a search on the phone may only hide the rows: `table.empty` would say that there are none
      const mayBeHidden = !!search?.finds && !!state.text.trim()
      if (table.empty && !mayBeHidden) return table.empty
      if (state.text.trim() || filterOfTab()?.summary()) return '暂无记录，请换个条件试试'
      // a new record comes to the first tab; the tab "待审批" is not filled by adding one
      const isFirstTab = state.tab === (tabs?.items[0]?.code ?? '')
      const adding = isFirstTab && screen.buttons().find(({ look, pale }) => look === 'main' && !pale)
      return adding ? `暂无记录，可点下方“${adding.label}”` : '暂无记录'
    },
    get tab() {
      return state.tab
    },
    get text() {
      return state.text
    },
    set text(text) {
      state.text = text
    },
    badge: tab => (Number(counts[tab]) > 0 || tabs?.showsZero ? String(counts[tab] ?? '') : ''),
    show(tab) {
      turnTo(tab)
      tabs?.tapped?.(tab)
      return restart()
    },
    turnTo,
    restart,
    async search() {
      if (search?.run) return search.run()
      // without `onEnter` the list follows the search field by itself
      if (!search?.onEnter) return
      if (!search.missing || state.text.trim()) return restart()
      untick()
      Object.assign(list, { rows: [], more: false })
      await notice(search.missing)
    },
    pull() {
      if (table.pull) return table.pull()
      untick()
      void table.pulled?.()
      return list.refresh()
    },
    look(row) {
      const look = table.row?.(row, state.tab)
      const hasText = look?.title || look?.right || look?.lines?.some(Boolean)
      // a record of which the server has sent no text would be an empty strip
      return look && !hasText ? { ...look, title: '暂无数据' } : (look ?? {})
    },
    areAsShown,
    act: (action, row) => perform(action, [row]),
    async open(row) {
      // with `perform` a double tap opens the row only once. It tells actions apart by their labels, and a row has none
      if (table.open) await perform({ label: '', run: () => table.open!(row, state.tab) })
      else if (rowTicks?.offers(row)) rowTicks.tap(row)
    },
    actions: row => asButtons(table.actions?.(row, state.tab), [row]),
    tickActions() {
      if (!table.ticks || !rowTicks) return []
      const { chosen } = rowTicks
      const buttons = asButtons(table.ticks.actions(chosen, state.tab), chosen)
      if (chosen.length) return buttons
      // nothing is ticked: the buttons are pale, and a tap says so, with `none` or by the action itself
      const { none } = table.ticks
      async function sayNone() {
        await none?.()
      }
      return buttons.map(button => ({ ...button, pale: true, tap: none ? sayNone : button.tap }))
    },
    buttons: () => asButtons(table.buttons?.(state.tab)),
    corner: () => asButtons([table.corner?.()])[0],
  }
  return screen
}

function firstTab(tabs?: Pick<Tabs<unknown>, 'items' | 'kept' | 'first'>) {
  const wanted = (tabs?.kept && remembered[tabs.kept]) || tabs?.first
  const tab = tabs?.items.find(({ code }) => code === wanted) ?? tabs?.items[0]
  return tab?.code ?? ''
}
