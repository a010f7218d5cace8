import { reactive } from 'vue'
import { busy } from '@/core/feedback'
import type { Answers } from '@/core/screens'
import {
  type Classification,
  classificationOf,
  type LibraryEntry,
  searchLibrary,
} from '@/domain/classification/riskLibrary'

const split = (text: string) => text.split(' ').flatMap(piece => piece.trim() || [])

/** Entries of one device under the title of their group. */
interface Group {
  key: string
  title: string
  entries: LibraryEntry[]
  open: boolean
}
function grouped(entries: LibraryEntry[]): Group[] {
  const first = new Map([...entries].reverse().map(entry => [entry.mainId, entry]))
  return [...new Set(entries.map(entry => entry.mainId))].map(key => {
    const { mainName = '', deviceId } = first.get(key)!
    return { key: key ?? '', title: mainName, entries: entries.filter(one => one.deviceId === deviceId), open: true }
  })
}

export interface SearchParams extends Answers<Classification> {
  /** The words, with blanks between them. */
  keys: string
  /** Told the words of each further query: they stay with the form, also when nothing is chosen. */
  retyped?: (keys: string) => unknown
}

/** Finds entries of the standard risk library by words; the one that is tapped classifies the report. */
export function serchKeysCtrl({ keys, retyped, answer }: SearchParams) {
  const state = reactive({
    words: split(keys),
    groups: [] as Group[],
    /** The words are being changed. */
    editing: false,
    text: '',
    loaded: false,
    failed: false,
  })
  let run = 0
  async function loadData() {
    const mine = ++run
    Object.assign(state, { groups: [], loaded: false, failed: false })
    try {
      const entries = await busy('', 15_000, () => searchLibrary(state.words.map(word => `${word},`).join('')))
      if (mine === run) Object.assign(state, { groups: grouped(entries), loaded: true })
    } catch (failure) {
      if (mine === run) state.failed = true
      throw failure
    }
  }
  void loadData()

  return Object.assign(state, {
    loadData,
    showquery: () => Object.assign(state, { editing: true, text: `${state.words.join(' ')} ` }),
    query() {
      retyped?.(state.text)
      Object.assign(state, { words: split(state.text), editing: false })
      return loadData()
    },
    select: (entry: LibraryEntry) => answer?.(classificationOf(entry)),
  })
}
