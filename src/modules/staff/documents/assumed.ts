/** What no server is known to speak; `docs/servers/` lists it. */
import type { FileRecord } from './requests'

/** A data type is a folder, and names the folder that it lies in as folder records do. */
export interface AssumedFolder {
  id: string
  name: string
  datatypeId?: string
}
export interface AssumedMark extends FileRecord {
  /** "1" on a file that the user has among his favourites; the request that marks one calls it so. */
  collectionState?: string | number
}
export const isMarked = (file: AssumedMark) => String(file.collectionState) === '1'
