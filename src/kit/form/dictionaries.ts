import { shallowRef } from 'vue'
import { context, onLogout } from '@/core/context'
import { baseDicts, type DictItem, getDict } from '@/core/dicts'
import { orLastFound } from '@/core/orOnPhone'

export type Items = readonly DictItem[]
/** Choices that are the same for every record; nothing when their source has none. */
export type Dictionary = () => Promise<Items | undefined>

const caches: Map<string, Promise<Items | undefined>>[] = []
export const forgetDictionaries = () => caches.forEach(cache => cache.clear())
onLogout(forgetDictionaries)

/**
 * A family of dictionaries from one source (a request, a table of the database). Each is asked for once for a user on
 * a deployment; one that failed or was empty is asked for again. Call it once, at the top of a file.
 *
 *     const lineDict = dictionaries(async dictType => {
 *       const { t } = await http<DictItem[]>({ method: 'get', url, params: { dictType } })
 *       return t
 *     }, 'line')
 *     const field = { key: 'phase', label: '相别', dict: lineDict('PHASE') }
 *
 * Those of a server are `keptAs` a name: without signal they are those of the last time, or of the base data.
 */
export function dictionaries(load: (type: string) => Promise<Items | undefined>, keptAs = '') {
  const cache = new Map<string, Promise<Items | undefined>>()
  caches.push(cache)
  function ask(type: string) {
    if (!keptAs) return load(type)
    const inBaseData = () => baseDicts.find(type)
    return orLastFound<Items | undefined>(`${keptAs}_${type}`, () => load(type), context.serverUrl, inBaseData)
  }
  return (type: string): Dictionary =>
    async () => {
      const key = `${context.serverUrl} ${type}`
      const request = cache.get(key) ?? ask(type)
      cache.set(key, request)
      let items: Items | undefined
      try {
        const answer = await request
        items = Array.isArray(answer) ? answer : undefined
        return items
      } finally {
        if (!items?.length && cache.get(key) === request) cache.delete(key)
      }
    }
}

const main = dictionaries(getDict)
/** The items of one of the main server's dictionaries. */
export const dictItems = (type: string) => main(type)()
/** Returns a function that names a stored value. It knows no name until the dictionary has come. */
export function namesOf(type: string) {
  const items = shallowRef<Items>([])
  void dictItems(type).then(known => (items.value = known ?? []))
  return (value?: string | number) => items.value.find(item => String(item.value) === String(value ?? ''))?.label
}
