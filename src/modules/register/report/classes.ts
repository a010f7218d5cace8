import type { Request } from '@/core/http'
import { levelEntries } from '@/domain/classification/classification'
import { findAhead } from '@/kit/load'
import { levelsOf } from '../levels'
import { addressIn, type Register, type What } from '../requests'

interface Entry {
  id: string
  name?: string
  typeName?: string
  describe?: string
  grade?: string | number
}

/** The classes that can be chosen at a level, below the one that is chosen above it. */
export const classesBelow = (
  register: Register,
  index: number,
  parentId: string,
  how: Pick<Request, 'signal' | 'quiet'>,
  find?: typeof findAhead,
) => {
  const params = { type: levelsOf[register.what][index].type, parentId }
  return levelEntries<Entry>({ method: 'get', ...addressIn(register, 'findDangerFXSBList'), params, ...how }, find)
}

async function lookThrough(what: What, index = 0, parentId = '') {
  if (index === levelsOf[what].length) return
  const classes = await classesBelow({ what, server: 'edition' }, index, parentId, { quiet: true }, findAhead)
  for (const { id } of classes ?? []) await lookThrough(what, index + 1, id)
}
let looking: Promise<unknown> | undefined
/**
 * Asks for all classes of hazards and defects: they may have to be reported where there is no signal. The server has no request
 * for all at once, and those of defects are hundreds of lists: so one follows the other, and each is asked for once a week. A
 * main server may have no list of hazards: those of defects do not wait for it.
 */
export const lookAhead = () =>
  (looking ??= Promise.allSettled([lookThrough('hazard'), lookThrough('defect')]).finally(() => (looking = undefined)))
