/** What no server is known to speak; `docs/servers/` lists it. */
/** A folder; `datatypeId` is the one in which it lies. */
export interface AssumedFolder {
  id: string
  name: string
  datatypeId?: string
}
interface AssumedMark {
  /** "1" on a favourite of the user. The request that marks a favourite has a parameter of this name. */
  collectionState?: string | number
}
export const isMarked = (file: object) => String((file as AssumedMark).collectionState) === '1'
