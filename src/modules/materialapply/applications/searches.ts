import type { Search } from '@/kit/list'

interface Searched<R> {
  /** A row is found when one of these members contains the text as it was typed. */
  asTyped?: (keyof R)[]
  /** The same, but capitals and small letters do not matter. */
  anyCase?: (keyof R)[]
  /** Another way in which a row is found. */
  also?: (row: R, text: string) => boolean
}
/** A search among the loaded rows. */
export function searchIn<R>({ asTyped = [], anyCase = [], also }: Searched<R>) {
  const textIn = (row: R, key: keyof R) => String(row[key] ?? '')
  const finds = (row: R, text: string) =>
    asTyped.some(key => textIn(row, key).includes(text)) ||
    anyCase.some(key => textIn(row, key).toLowerCase().includes(text.toLowerCase())) ||
    !!also?.(row, text)
  return { placeholder: '搜索', finds } satisfies Search<R>
}
/** A search that is another one on each tab. */
export const searchByTab = <R>(searches: Record<string, Search<R>>): Search<R> => ({
  placeholder: '搜索',
  finds: (row, text, tab) => searches[tab].finds!(row, text, tab),
})
