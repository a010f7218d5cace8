/** What no server is known to speak; `docs/servers/` lists it. */
/** A folder; `datatypeId` is the one in which it lies. */
export interface AssumedFolder {
  id: string
  name: string
  datatypeId?: string
}
interface AssumedMark {
  /** "1" on a file that the user has among his favourites; the request that marks one calls it so. */
  collectionState?: string | number
}
export const isMarked = (file: object) => String((file as AssumedMark).collectionState) === '1'
