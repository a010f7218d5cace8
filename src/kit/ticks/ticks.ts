import { computed, reactive, ref } from 'vue'
import { notice } from '@/core/feedback'

/**
 * The rows that the user ticks for one action. A list screen has them by the `ticks` of its table; elsewhere:
 *
 *     const people = ticks(() => list.rows, { key: person => person.id })
 *     <TickButton :on="people.has(person)" @tap="people.tap(person)" />
 *     send(people.chosen)
 */

export interface TickRules<R> {
  /** A tick holds for the row of the same key, also when the rows have been loaded anew. */
  key: (row: R) => unknown
  /** Whether `chosen` stands in the order of the list, as it does without this, or in the order of the taps. */
  order?: 'list' | 'tap'
  /**
   * With `order` "tap": a row stays chosen while it is not listed, so that one search after another adds to the choice.
   */
  lasting?: boolean
  /** One row at a time: a tap moves the tick to it. */
  single?: boolean
  /** The rows that are ticked and unticked with this one: the other circuit of a tower. */
  partners?: (row: R) => readonly R[]
  /** Why a row cannot join those that are ticked. Ticking all passes over such rows in silence. */
  refuse?: (row: R, chosen: readonly R[]) => string | undefined
  /** The rows that "全选" takes, whatever `refuse` says of them; the others lose their ticks. */
  inAll?: (row: R) => boolean
  /** Why not all can be ticked at once just now. */
  refuseAll?: () => string | undefined
  /** How a refusal is said, when not as a short notice. */
  tell?: (refusal: string) => unknown
  /** "全选" is on from one tap on it to the next, whichever rows are ticked and unticked between. */
  allStaysOn?: boolean
  /** Told after a tap on a row, or without one after a tap on "全选". */
  tapped?: (row?: R) => unknown
}
export interface Ticks<R> {
  readonly chosen: R[]
  /** The keys of the ticked rows, for `keepEntered`: they can be put back before the rows have come. */
  keys: unknown[]
  /** Whether "全选" is on: all rows that can be ticked are ticked, or `allStaysOn` keeps it on. */
  readonly all: boolean
  offers(row: R): boolean
  has(row: R): boolean
  tap(row: R): void
  tapAll(): void
  clear(): void
}

/** `rows` are those that can be ticked. `TickButton.vue` draws a tick, `TickBar.vue` their number and the actions. */
export function ticks<R>(rows: () => readonly R[], rules: TickRules<R>): Ticks<R> {
  const { key, order, lasting, partners, refuse, inAll, refuseAll, allStaysOn, tapped, tell = notice } = rules
  /** In the order of ticking. */
  const ticked = reactive(new Set<unknown>())
  const byKey = computed(() => new Map(rows().map(row => [key(row), row])))
  const lastTapped = new Map<unknown, R>()
  const rowOf = (rowKey: unknown) => byKey.value.get(rowKey) ?? lastTapped.get(rowKey)
  const has = (row: R) => ticked.has(key(row))
  const chosen = computed(() =>
    order === 'tap' ? [...ticked].flatMap(rowKey => rowOf(rowKey) ?? []) : rows().filter(has),
  )
  const keysWithPartners = (row: R) => [row, ...(partners?.(row) ?? [])].map(key)
  const tick = (row: R) => keysWithPartners(row).forEach(rowKey => ticked.add(rowKey))
  const switchedOn = ref(false)
  function clear() {
    ticked.clear()
    switchedOn.value = false
  }
  /** Ticks exactly these rows. If exactly these are ticked already, it takes their ticks away. */
  function tickRowsOf(isTaken: (row: R) => boolean) {
    const keys = rows().filter(isTaken).map(key)
    const areTicked = ticked.size === keys.length && keys.every(rowKey => ticked.has(rowKey))
    ticked.clear()
    if (!areTicked) keys.forEach(rowKey => ticked.add(rowKey))
  }
  /**
   * Ticks all rows that are not refused. It takes all ticks away if nothing was left to tick; with `allStaysOn`, if
   * "全选" was on.
   */
  function tickWhatCanBe() {
    const before = ticked.size
    for (const row of rows()) {
      if (!has(row) && !refuse?.(row, chosen.value)) tick(row)
    }
    const turnsOff = allStaysOn ? switchedOn.value : ticked.size === before
    // the ticks then stand in the order of the list
    const tickedRows = turnsOff ? [] : rows().filter(has)
    ticked.clear()
    tickedRows.forEach(row => ticked.add(key(row)))
    switchedOn.value = !turnsOff
  }

  return {
    get chosen() {
      return chosen.value
    },
    get all() {
      if (allStaysOn) return switchedOn.value
      const cannotBeTicked = (row: R) => (inAll ? !inAll(row) : !!refuse?.(row, []))
      return chosen.value.length > 0 && rows().every(row => has(row) || cannotBeTicked(row))
    },
    offers: row => byKey.value.has(key(row)),
    has,
    tap(row) {
      const refusal = !has(row) && refuse?.(row, chosen.value)
      if (refusal) return void tell(refusal)
      if (rules.single) ticked.clear()
      if (lasting) lastTapped.set(key(row), row)
      if (has(row)) keysWithPartners(row).forEach(rowKey => ticked.delete(rowKey))
      else tick(row)
      tapped?.(row)
    },
    get keys() {
      return [...ticked]
    },
    set keys(keys) {
      ticked.clear()
      for (const rowKey of keys) ticked.add(rowKey)
    },
    tapAll() {
      const refusal = refuseAll?.()
      if (refusal) return void tell(refusal)
      if (inAll) tickRowsOf(inAll)
      else tickWhatCanBe()
      tapped?.()
    },
    clear,
  }
}
