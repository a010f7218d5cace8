import { uavdb } from '@/core/database'

/**
 * The flight app makes and fills the table of flights; an older one made it without the columns for towers of several
 * circuits. Adding one fails where it is there already, or where nothing has been flown yet.
 */
export async function addColumAction() {
  for (const column of ['ttshFlag varchar(10)', 'ttshIds varchar(500)'])
    await uavdb.run(`ALTER TABLE olvu_flight_op ADD COLUMN ${column}`).catch(() => {})
}

/** A photo of a flight. Its files belong to the flight's record, which sends them later: nobody else deletes them. */
export interface FlightPhoto {
  filepath: string | null
  smallfile: string | null
  /** Its name on the drone's memory card. */
  djFileName: string | null
}
export const flightPhoto = (id: string) =>
  uavdb.one<FlightPhoto>(
    'SELECT FILEPATH AS filepath, SMALLFILE AS smallfile, DJFILENAME AS djFileName FROM olvu_flight_opfile WHERE ID = ?',
    [id],
  )

/** Where a photo is read: on the memory card while one is connected, else from one of its files, where it has that. */
export function flightPhotoFile(photo: FlightPhoto, size: 'filepath' | 'smallfile', sdCardPath?: string) {
  if (sdCardPath && sdCardPath !== '0') return `file://${sdCardPath}/${photo.djFileName}`
  const file = photo[size]
  // the flight app's mark for "no file"
  return file && file !== 'trevofile' ? file : undefined
}
