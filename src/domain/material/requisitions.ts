import { materialLoad } from './answers'
import type { MaterialLine } from './lines'

/** A line of a stored requisition; `pNum` is what its approver grants. */
export interface StoredLine extends MaterialLine {
  id: string
  pNum?: number | string
}
/** The lines of a requisition, which may have none yet; nothing when the server refused. */
export const findMaterialByrId = (rId: string, timeout = 5000) =>
  materialLoad<StoredLine[]>({ method: 'get', url: '/Material/findMaterialByrId', params: { rId }, timeout }, [])
