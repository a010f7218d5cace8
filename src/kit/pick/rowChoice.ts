import { computed, markRaw, ref, shallowReactive, shallowRef, toRaw } from 'vue'
import { tell } from '@/kit/form/checks'
import { contains } from '@/kit/list/contains'
import { pagedList } from '@/kit/list/pagedList'
import { whenTyped } from '@/kit/list/whenTyped'
import { givesUpTicks } from './givesUpTicks'
import type { ManyOptions } from './pickRows'
import { loadPinyin } from './pinyin'

/** So many of the rows at hand are drawn at a time. */
const pageSize = 100

/** What `RowSheet.vue` shows and does. Ticks stay through searches and pages. */
export function rowChoice<R>(options: ManyOptions<R> & { many: boolean }, done: (rows?: R[]) => void) {
  const {
    rows = [],
    pages,
    label,
    idOf = toRaw,
    chosen = [],
    mayBeNone,
    noneChosen = '至少选择一条！',
    tellBy = 'toast',
  } = options
  const text = ref('')
  const picked = shallowReactive(new Map<unknown, R>(chosen.map(row => [idOf(row), row])))

  const toPinyin = shallowRef((text: string, _surname?: 'off' | 'head') => text)
  /** The labels in pinyin, read as words and as names. */
  const spelled = computed(() =>
    rows.map(row => (['off', 'head'] as const).map(surname => toPinyin.value(label(row) ?? '', surname)).join(' ')),
  )
  const found = computed(() => {
    const typed = text.value.trim()
    const wanted = toPinyin.value(typed).toLowerCase()
    return rows.filter((row, at) => contains(label(row), typed) || spelled.value[at].includes(wanted))
  })
  const atHand = (pageNo: number) => ({
    rows: found.value.slice((pageNo - 1) * pageSize, pageNo * pageSize),
    more: pageNo * pageSize < found.value.length,
  })

  const list = pagedList(async pageNo => {
    const page = pages ? await pages(pageNo, text.value.trim()) : atHand(pageNo)
    if (!page || 'refused' in page) return page
    // wrapped, so that the caller gets back the very rows it gave
    return { ...page, rows: (page.rows ?? []).map(row => markRaw({ row })) }
  })
  if (pages) whenTyped(() => text.value, list.refresh)
  else {
    // rows at hand need no pause in typing
    whenTyped(() => found.value, list.refresh, 0)
    // without the converter the search by characters still works
    loadPinyin().then(
      convert => (toPinyin.value = convert),
      () => {},
    )
  }

  const isPicked = (row: R) => picked.has(idOf(row))
  const listed = () => (pages ? list.rows.map(({ row }) => row) : found.value)
  /** The picked rows that are handed over when the user confirms. */
  const counted = computed(() => (options.shownOnly ? listed().filter(isPicked) : [...picked.values()]))
  const isChanged = () => picked.size !== chosen.length || !chosen.every(isPicked)
  return {
    text,
    list,
    counted,
    isPicked,
    tap(row: R) {
      if (!options.many) done([row])
      else if (!picked.delete(idOf(row))) picked.set(idOf(row), row)
    },
    untick: () => picked.clear(),
    confirm() {
      if (!counted.value.length && !mayBeNone) return tell(noneChosen, tellBy)
      options.listed?.(listed())
      done(counted.value)
    },
    /** Ticks that were just made are not thrown away unasked. */
    async close() {
      const mayKeep = options.many && counted.value.length > 0 && isChanged()
      if (!mayKeep || (await givesUpTicks())) done()
    },
  }
}
