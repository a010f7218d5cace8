import { reactive } from 'vue'
import { busy, showToastTop } from '@/core/feedback'
import type { Answers } from '@/core/screens'
import { type Classification, classificationOf, type LibraryEntry, searchLibrary } from './riskLibrary'

const split = (text: string) => text.split(' ').flatMap(piece => piece.trim() || [])

/** The entries of one device, under its title. */
interface Group {
  key: string
  title: string
  entries: LibraryEntry[]
  folded: boolean
}
/** A group for each `mainId`, with all entries of the device to which the first entry of that id belongs. */
function grouped(entries: LibraryEntry[]): Group[] {
  const firstOfEach = new Map<string | undefined, LibraryEntry>()
  for (const entry of entries) if (!firstOfEach.has(entry.mainId)) firstOfEach.set(entry.mainId, entry)
  return [...firstOfEach.values()].map(({ mainId = '', mainName = '', deviceId }) => {
    const ofDevice = entries.filter(entry => entry.deviceId === deviceId)
    return { key: mainId, title: mainName, entries: ofDevice, folded: false }
  })
}

export interface SearchParams extends Answers<Classification> {
  /** The words, with blanks between them. */
  keys: string
  /** Runs with the words of each further search: the form keeps them, also when the user chooses nothing. */
  retyped?: (keys: string) => unknown
}

/** A risk library that can be searched: the server's, or the phone's. */
export interface Searched {
  title?: string
  find(words: string[]): Promise<LibraryEntry[]>
  /** Why nothing could be found, where that is not due to the words: the phone has no library, for one. */
  lacking?(): Promise<string | undefined>
  /** The entries of the last search stay when the next one fails. */
  keeps?: boolean
  /** The entries of the last search also stay when the next one finds nothing. */
  keepsOverNone?: boolean
  /** The classification that an entry stands for, where device and part are not one text. */
  classify?: (entry: LibraryEntry) => Classification
}
export const server: Searched = { find: words => searchLibrary(words.map(word => `${word},`).join('')) }

/** Finds entries of the standard risk library by words; the one that is tapped classifies the report. */
export function serchKeysCtrl({ keys, retyped, answer }: SearchParams, library = server) {
  const state = reactive({
    words: split(keys),
    groups: [] as Group[],
    /** The user is changing the words. */
    editing: false,
    text: '',
    loaded: false,
    failed: false,
    /** Why there are no entries. */
    none: '',
  })
  let run = 0
  async function loadData() {
    const thisRun = ++run
    Object.assign(state, { groups: library.keeps ? state.groups : [], loaded: false, failed: false })
    try {
      const entries = await busy('', () => library.find(state.words))
      const none = (await library.lacking?.()) ?? '没有匹配的风险，请修改关键字'
      if (thisRun !== run) return
      if (library.keepsOverNone && !entries.length && state.groups.length) showToastTop(none)
      else state.groups = grouped(entries)
      Object.assign(state, { none, loaded: true })
    } catch (failure) {
      if (thisRun === run) state.failed = true
      throw failure
    }
  }
  void loadData()

  return Object.assign(state, {
    title: library.title ?? '风险评估',
    loadData,
    showquery: () => Object.assign(state, { editing: true, text: `${state.words.join(' ')} ` }),
    query() {
      retyped?.(state.text)
      Object.assign(state, { words: split(state.text), editing: false })
      return loadData()
    },
    select: (entry: LibraryEntry) => answer?.((library.classify ?? classificationOf)(entry)),
  })
}
export type Search = ReturnType<typeof serchKeysCtrl>
