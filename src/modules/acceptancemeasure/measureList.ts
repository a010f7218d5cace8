import type { Answer } from '@/core/http'
import { pick } from '@/core/feedback'
import { afterPause } from '@/core/renewal'
import { gotoNamed, onShown } from '@/core/screens'
import { type Kind, kindIn, type TiedRecord } from '@/domain/measure/definition'
import { allKinds, definitionOf, kindOf } from '@/domain/measure/definitions'
import type { Measurement } from '@/domain/measure/measurement'
import type { KindName, Mode } from '@/domain/measure/measurementKinds'
import { spokenTime } from '@/kit/dates/format'
import { counted, listScreen, type RowLook, serverPage } from '@/kit/list'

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

export const measureListCtrl = ({ code }: { code: KindName }) => measureList(definitionOf(code))

/** The list with signal, of any kind. */
export function measureList<R extends Measurement, Item>(kind: Kind<R, Item>) {
  const { list: title } = kindIn(kind, kind.online).titles
  async function goToAdd() {
    const kinds = allKinds.filter(({ list }) => list === kind.list)
    const chosen = kinds.length > 1 ? await pick(`新建${title}测量`, kinds, ({ variant = '' }) => variant) : kind
    if (chosen) gotoNamed(chosen.add, { type: mode.add })
  }
  function goToDetailsPage(item: Item, type: Mode) {
    // a list that asks for its own kind alone has no other
    const ofRow = (!kind.tied && kindOf(item as TiedRecord, kind.guage)) || kind
    gotoNamed(ofRow.edit, { item, type })
  }
  const read = (row: Item) => kind.read?.(row) ?? (row as unknown as R)
  /** Two measurements of one span's sub-spans have the same id: the span's. */
  function keyOf(row: Item) {
    const { id, inspectionDate } = read(row)
    return id ? `${id} ${inspectionDate}` : row
  }
  function look(row: Item): RowLook {
    const record = read(row)
    const { lineName, towerNo, examinerName, inspectionDate, dangerId } = record
    const verdict = kind.storedVerdict?.(row)
    const words = (...parts: unknown[]) => parts.filter(Boolean).join(' ')
    const lines = [...kind.lines(record), words(examinerName, spokenTime(inspectionDate), dangerId && '复检')]
    return { title: words(lineName, towerNo), right: verdict?.text, tone: verdict?.tone, lines }
  }

  const screen = listScreen<Item>({
    title,
    tabs: { items: orders },
    async pages({ pageNo, tab: sortType }) {
      let completed: unknown
      const page = await serverPage<Item>(pageNo, {
        method: 'post',
        url: `/${kind.store}/list`,
        params: { sortType, ...kind.tied, ...kind.asks },
        success: null,
        paging: counted(3),
        took: (answer: Answer, rows) => (completed = kind.complete?.(rows, answer)),
      })
      await completed
      return page
    },
    renewsOnReturn: false,
    key: keyOf,
    row: look,
    open: row => goToDetailsPage(row, kind.tapOnlyShows ? mode.show : mode.change),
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
  afterPause(() => screen.list.renew())
  return screen
}
