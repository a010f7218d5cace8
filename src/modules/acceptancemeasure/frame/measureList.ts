import type { Answer } from '@/core/http'
import { gotoNamed, onShown } from '@/core/screens'
import { type CheckType, measurementKinds, type Mode } from '@/domain/measure/kinds'
import type { Measurement, Verdict } from '@/domain/measure/measurement'
import { spokenTime } from '@/kit/dates/format'
import { listScreen } from '@/kit/list/listScreen'
import type { RowLook } from '@/kit/list/listTable'
import { counted, serverPage } from '@/kit/list/serverPage'

/** All in which the list of one kind differs. */
export interface MeasureListTable<Item> {
  kind: CheckType
  title: string
  /** The row under the names of the form, where they differ. */
  read?(row: Item): Measurement
  /** What was measured, in a line or two. */
  lines(row: Item): NonNullable<RowLook['lines']>
  storedVerdict?(row: Item): Verdict | undefined
  /** A tap on a row only shows it, and its button changes it. Without this, both change it. */
  tapOnlyShows?: boolean
  /** For a list with two kinds: the kind of a row, and the kind that the user wants to add. */
  kindOf?(row: Item): CheckType | undefined
  kindToAdd?(): Promise<CheckType | undefined>
  took?(answer: Answer, rows: Item[]): void
  /** Settles when all is there that `lines` needs. The rows wait for it: lines that came later would push them down. */
  neededByLines?: Promise<unknown>
}

/** How often a form has saved. */
let saves = 0
/** For a form that has saved: the list below it loads anew when the user comes back to it. */
export const renewListBelow = () => void saves++

/** What a list opens a form for. */
const mode = { add: '0', show: '1', change: '2' } as const
const orders = [
  { code: '0', label: '按时间' },
  { code: '1', label: '按线路杆塔' },
]

export function measureList<Item>(table: MeasureListTable<Item>) {
  const { url, params } = measurementKinds[table.kind]
  async function goToAdd() {
    const kind = table.kindToAdd ? await table.kindToAdd() : table.kind
    if (kind) gotoNamed(measurementKinds[kind].add, { type: mode.add })
  }
  function goToDetailsPage(item: Item, type: Mode) {
    const kind = table.kindOf ? table.kindOf(item) : table.kind
    if (kind) gotoNamed(measurementKinds[kind].edit, { item, type })
  }
  const read = (row: Item) => table.read?.(row) ?? (row as Measurement)
  /** Two measurements of one span's sub-spans have the same id: the span's. */
  function keyOf(row: Item) {
    const { id, inspectionDate } = read(row)
    return id ? `${id} ${inspectionDate}` : row
  }
  function look(row: Item): RowLook {
    const { lineName, towerNo, examinerName, inspectionDate, dangerId } = read(row)
    const verdict = table.storedVerdict?.(row)
    const words = (...parts: unknown[]) => parts.filter(Boolean).join(' ')
    const when = spokenTime(inspectionDate)
    const lines = [...table.lines(row), words(examinerName, when, dangerId && '复检')]
    return { title: words(lineName, towerNo), right: verdict?.text, tone: verdict?.tone, lines }
  }

  const screen = listScreen<Item>({
    title: table.title,
    tabs: { items: orders },
    async pages({ pageNo, tab: sortType }) {
      const page = await serverPage<Item>(pageNo, {
        method: 'post',
        url,
        params: { sortType, ...params },
        success: null,
        paging: counted(3),
        took: table.took,
      })
      await table.neededByLines
      return page
    },
    key: keyOf,
    row: look,
    open: row => goToDetailsPage(row, table.tapOnlyShows ? mode.show : mode.change),
    actions: row => [{ label: '修改', look: 'aside', run: () => goToDetailsPage(row, mode.change) }],
    buttons: () => [{ label: '新增', look: 'main', run: goToAdd }],
  })

  // only after a save: whoever has just looked at a record stays where he was in the list
  let savesSeen = saves
  onShown(() => {
    // by time, the new record stands first
    if (savesSeen !== saves) void screen.show('0')
    savesSeen = saves
  })
  return screen
}
