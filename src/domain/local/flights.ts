import { uavdb } from '@/core/database'

/**
 * The flight app makes and fills the table of flights; an older one made it without the columns for towers of several
 * circuits. Adding one fails where it is there already, or where nothing has been flown yet.
 */
export async function addColumAction() {
  for (const column of ['ttshFlag varchar(10)', 'ttshIds varchar(500)'])
    await uavdb.run(`ALTER TABLE olvu_flight_op ADD COLUMN ${column}`).catch(() => {})
}
