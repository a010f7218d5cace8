import type { Search } from '@/kit/list/listTable'

interface Searched<R> {
  /** Members that must hold the text as it was typed. */
  asTyped?: (keyof R)[]
  /** Members in which capitals and small letters are the same. */
  anyCase?: (keyof R)[]
  /** What else finds a row. */
  also?: (row: R, text: string) => boolean
}
/** A search among the rows that are there. */
export function searchIn<R>({ asTyped = [], anyCase = [], also }: Searched<R>) {
  const textIn = (row: R, key: keyof R) => String(row[key] ?? '')
  const finds = (row: R, text: string) =>
    asTyped.some(key => textIn(row, key).includes(text)) ||
    anyCase.some(key => textIn(row, key).toLowerCase().includes(text.toLowerCase())) ||
    !!also?.(row, text)
  return { placeholder: '搜索', finds } satisfies Search<R>
}
/** For tabs that are searched in different members. */
export const searchByTab = <R>(searches: Record<string, Search<R>>): Search<R> => ({
  placeholder: '搜索',
  finds: (row, text, tab) => searches[tab].finds!(row, text, tab),
})
