import { reactive } from 'vue'
import { remembered } from '@/core/context'
import { uriText } from '@/core/decodedTwice'
import { openPopup } from '@/core/feedback'
import type { Params } from '@/core/http'
import { onNewDay } from '@/core/renewal'
import { spokenTime } from '@/kit/dates/format'
import { type Field, itemsOf, shownText } from '@/kit/form/fields'

/**
 * The search conditions of a list. What the user fills in is in force from the next search on. A reset empties the
 * conditions at once, but does not load the list. `FilterBar.vue` shows what is in force and opens the form.
 *
 *     filter: listFilter([{ key: 'lineName', label: '线路名称', encode: 'uri' }], { kept: 'taiZhangSearchData' })
 */

/** One search condition: a form field, and how it travels. */
export interface Condition extends Field<Record<string, string>> {
  /** The request's name for it, when it is not `key`. */
  param?: string
  /** The choices do not begin with "全部". */
  withoutAll?: boolean
  /** How the server wants the text, besides the encoding of the request itself. */
  encode?: 'uri' | 'escape'
  /** A field emptied by hand leaves the earlier condition in force: only a reset takes it away. */
  sticky?: boolean
  /** While it is empty the request does not name it; others go out as an empty text. */
  optional?: boolean
  /** This condition only narrows the choices of another one: no request sends it, and the bar does not name it. */
  helps?: boolean
  /**
   * The value that a reset gives it, when it is not emptied. A value that changes with the day is given as a function
   * (`getNowDate`): if a list is left open on that value overnight, it goes on to the new one.
   */
  cleared?: string | (() => string)
  /** What it goes on to instead, where a list opens with another value than a reset gives. */
  goesOnTo?: () => string
  /** The label of that value, where it is none of `items`. */
  clearedLabel?: string
}

const encoders = {
  uri: uriText,
  /** The servers' older encoding: "%uXXXX" for everything beyond Latin-1. */
  escape: (text: string) => escape(text),
}
const clearedValue = ({ cleared = '' }: Condition) => (typeof cleared === 'function' ? cleared() : cleared)
const encodeText = (text: string, how?: Condition['encode']) => (how ? encoders[how](text) : text)

/**
 * For a condition that is chosen from a list: puts "全部" before its choices, to lift the condition. The label of the
 * choice is kept, so that the bar can name it.
 */
function withAll(condition: Condition): Condition {
  const { key, labelKey = `${key}Label`, dict, items, offers, sticky, withoutAll, choose } = condition
  if (choose || !(dict || items || offers)) return condition
  return {
    ...condition,
    labelKey,
    async offers(form) {
      const rows = await (offers ? offers(form) : itemsOf(condition))
      // only a reset lifts a sticky condition, and some lists have an "全部" of their own
      const asTheyAre = !rows || withoutAll || sticky || rows.some(row => !row.value)
      const choices = asTheyAre ? rows : [{ label: '全部', value: '' }, ...rows]
      // "全部" is no condition: the bar must not name it
      return choices?.map(row => (row.value ? row : { ...row, also: { [labelKey]: '' } }))
    },
  }
}

/** "昨天", "今天" or "明天", and any other day in full. */
const spokenDay = (day: string) => (spokenTime(day).endsWith('天') ? spokenTime(day) : day)
function period(first: string, last: string) {
  if (first === last) return spokenDay(first)
  if (!last) return `${first} 起`
  return first ? `${first} 至 ${last}` : `至 ${last}`
}

interface FilterOptions {
  /** Loads the list from its first page; a `listScreen` needs none. */
  search?: () => unknown
  /** A reset searches too. */
  resetSearches?: boolean
  /** The context's member that keeps the conditions between visits. */
  kept?: string
  /** The conditions of a first visit. */
  start?: Record<string, string>
  /** What the button of the search is called. */
  button?: string
}

/** The conditions of a list, as the user has them in force. */
export function listFilter(given: readonly Condition[], options: FilterOptions = {}) {
  const { resetSearches, kept, start, button = '搜索' } = options
  const listeners = options.search ? [options.search] : []
  const load = () => Promise.all(listeners.map(listener => listener()))
  const conditions = given.map(withAll)
  const stored = kept ? (remembered[kept] as Record<string, string> | undefined) : undefined
  const form = reactive<Record<string, string>>({})
  const applied = reactive<Record<string, string>>({})
  for (const { key, labelKey } of conditions) {
    form[key] = stored?.[key] ?? start?.[key] ?? ''
    if (labelKey) form[labelKey] = stored?.[labelKey] ?? start?.[labelKey] ?? ''
  }
  Object.assign(applied, form)
  const keep = () => {
    if (kept) remembered[kept] = { ...form }
  }
  const daily = conditions.filter(({ cleared }) => typeof cleared === 'function')
  if (daily.length) {
    let values = daily.map(clearedValue)
    onNewDay(() => {
      const former = values
      values = daily.map(clearedValue)
      const before = JSON.stringify(applied)
      for (const filled of [form, applied]) {
        for (const [at, { key, goesOnTo }] of daily.entries())
          if (filled[key] === former[at] && former[at] !== values[at]) filled[key] = goesOnTo?.() ?? values[at]
      }
      if (JSON.stringify(applied) !== before) return load()
    })
  }

  return {
    conditions,
    form,
    button,
    resetSearches,
    /** The conditions in force, as the request sends them. */
    params: (): Params =>
      Object.fromEntries(
        conditions
          .filter(({ key, optional, helps }) => !helps && (!optional || String(applied[key] ?? '').trim()))
          .map(({ key, param = key, encode }) => [param, encodeText(String(applied[key] ?? '').trim(), encode)]),
      ),
    /** A copy of the conditions in force, with their labels, for another filter to `start` with. */
    inForce: () => ({ ...applied }),
    /** What narrows the list, in the user's words. */
    summary() {
      const words: string[] = []
      for (let place = 0; place < conditions.length; place++) {
        const condition = conditions[place]
        const { key, date, helps, items } = condition
        const next = conditions[place + 1]
        if (date && next?.date) {
          // two dates in a row are a period
          words.push(period(applied[key], applied[next.key]))
          place++
        } else if (applied[key] && !helps) {
          words.push(date ? spokenDay(applied[key]) : shownText(condition, applied, items))
        }
      }
      return words.filter(word => word && word !== '全部').join(' · ')
    },
    onSearch: (listener: () => unknown) => void listeners.push(listener),
    /** Loads the list by the conditions in force, whatever else has been typed. */
    load,
    /** Puts the conditions in force as the user has filled them in, and loads the list. */
    search() {
      for (const { key, labelKey = key, sticky } of conditions) {
        if (sticky && !form[key]) Object.assign(form, { [key]: applied[key], [labelKey]: applied[labelKey] })
      }
      Object.assign(applied, form)
      keep()
      return load()
    },
    /** Puts conditions in force without loading. */
    set(values: Record<string, string>) {
      Object.assign(form, values)
      Object.assign(applied, form)
      keep()
    },
    reset() {
      for (const condition of conditions) {
        const { key, labelKey, clearedLabel = '', items } = condition
        const cleared = clearedValue(condition)
        form[key] = cleared
        if (labelKey) form[labelKey] = items?.find(item => item.value === cleared)?.label ?? clearedLabel
      }
      Object.assign(applied, form)
      keep()
      if (resetSearches) void load()
    },
  }
}
export type ListFilter = ReturnType<typeof listFilter>

/** Opens the form of the conditions, which has its own button for the search. */
export async function openFilter(filter: ListFilter) {
  const before = JSON.stringify(filter.inForce())
  const searched = await openPopup<boolean>(() => import('./FilterSheet.vue'), { filter })
  // the user has reset the conditions and closed the form without a search: the rows are still those of the old ones
  const isReset = !searched && !filter.resetSearches && JSON.stringify(filter.inForce()) !== before
  if (isReset) await filter.load()
}
