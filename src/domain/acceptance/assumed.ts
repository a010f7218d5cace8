// No server is known to speak these: see docs/servers/.

/** The first two levels of the library of parts; the second is asked with its type's `id`. */
export const partTypesUrl = '/lineReYs/findPartTypeList'
export const partKindsUrl = '/lineReYs/findDifferentPartsList'
export interface AssumedEntry {
  id: string
  name?: string
  /** What a part type calls its name. */
  typeName?: string
  code?: string
  sort?: string | number
}
