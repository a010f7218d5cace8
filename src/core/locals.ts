/** The small persistent state of the client: records and lists as JSON under fixed keys, kept across restarts. */
export const locals = {
  set(key: string, value: string) {
    localStorage.setItem(key, value)
  },
  get(key: string, defaultValue = '') {
    return localStorage.getItem(key) || defaultValue
  },
  /** Writing to a full store throws; what was stored before stays. */
  setObject(key: string, value: unknown) {
    localStorage.setItem(key, JSON.stringify(value))
  },
  /** An absent key, an empty one and one that holds rubbish all read as an empty record. */
  getObject<T = any>(key: string): T {
    try {
      return JSON.parse(localStorage.getItem(key) || '{}') ?? {}
    } catch {
      return {} as T
    }
  },
  remove(key: string) {
    localStorage.removeItem(key)
  },
  clear() {
    localStorage.clear()
  },
  length() {
    return localStorage.length
  },
}

/** Most settings are stored as {value}; one that is not set, or was emptied at logout, has none. */
export const setting = <T = any>(key: string): T | undefined => locals.getObject(key).value
export const saveSetting = (key: string, value: unknown) => locals.setObject(key, { value })
/** The list itself, or an empty one in place of anything that is none. */
export const asList = <T>(value: readonly T[] | null | undefined): T[] => (Array.isArray(value) ? value : [])
/** A list kept under a key; anything else that is found there reads as an empty one. */
export const storedList = <T>(key: string) => asList<T>(locals.getObject(key))
