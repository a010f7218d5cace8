import { context } from '@/core/context'
import { DatabaseFailed, type LocalDatabase, uavdb, type Value } from '@/core/database'
import { makeId } from '@/core/ids'
import { type RowOf, table } from '@/core/tables'

// What the flight app writes while it flies, and what the pilot adds to it. In a shell the flight app may store codes
// as numbers: `table` reads them as texts.

const texts = <const Names extends string[]>(...names: Names) =>
  Object.fromEntries(names.map(name => [name, 'text'])) as Record<Names[number], 'text'>
const towerAndPilot = texts('opobjid', 'opobjname', 'opuserid', 'opusername', 'dept_id', 'company_id')
/** On a phone that has never flown, the flight app has made no tables yet: they are read as empty. */
const ifNoTable =
  <T>(nothing: T) =>
  (failure: unknown) => {
    if (failure instanceof DatabaseFailed && /no such table/i.test(failure.message)) return nothing
    throw failure
  }
const flightDb: LocalDatabase = {
  ...uavdb,
  all: <T>(sql: string, params?: Value[]) => uavdb.all<T>(sql, params).catch(ifNoTable<T[]>([])),
  count: (sql, params) => uavdb.count(sql, params).catch(ifNoTable(0)),
}
/** The flight app's tables; `native`: in a shell the client does not make them. */
const ofFlightApp = { db: flightDb, native: true }

/** One tower of one flight. */
export const flights = table(
  'olvu_flight_op',
  {
    id: 'id',
    ...towerAndPilot,
    ...texts('tower_no', 'line_name', 'intime', 'outtime', 'major', 'optype', 'tongji_type', 'uav_code', 'uav_type'),
    ...texts('start_jd_gps', 'start_wd_gps', 'start_altitude', 'in_jd_gps', 'in_wd_gps', 'in_altitude'),
    ...texts('out_jd_gps', 'out_wd_gps', 'out_altitude', 'ttshFlag', 'ttshIds'),
    ...texts('dayTaskId', 'dayTaskTowerId', 'patrol_type_name', 'patrol_type_status'),
    /** "1" unfinished, "2" finished. */
    opstatus: 'text',
    /** "1" flown by hand, "2" on a route. */
    flightType: 'text',
    /** "1" when it was flown without a network. */
    spare_tab1: 'text',
    /** The server has had it: "1" with its thumbnails, "2" with its full photos. */
    upload_flag: 'text',
  },
  { ...ofFlightApp, indexes: [['id'], ['opuserid'], ['dayTaskId']] },
)
export type FlightRow = RowOf<typeof flights>

export const flightPhotos = table(
  'olvu_flight_opfile',
  {
    id: 'id',
    opid: 'id',
    ...towerAndPilot,
    /** Both are empty while the photo is on the drone; see `hasFile`. */
    ...texts('filepath', 'smallfile'),
    ...texts('taketime', 'airpointid', 'partcode', 'partname', 'is_danger', 'lineName', 'towerNo'),
    ...texts('jilu_flag', 'flightType'),
    /** Its name on the drone's memory card, and on the server. */
    ...texts('djfilename', 'refilename'),
    /** What has gone up: "1" the thumbnail, "2" the photo. */
    save_flag: 'text',
  },
  { ...ofFlightApp, indexes: [['id'], ['opid']] },
)
export type PhotoRow = RowOf<typeof flightPhotos>

/** The track; its other columns are the flight app's own. */
export const flightPoints = table('olvu_flight_dwjl', { id: 'id', opid: 'id' }, { ...ofFlightApp, indexes: [['opid']] })
/** The flight app's own state. */
export const projectStatus = table('PROJECT_STATUS', { id: 'id' }, ofFlightApp)
/** Towers whose parts the pilot has put in another order, without a network. */
export const partOrders = table('tower_update_sort', texts('tower_id', 'tower_sort_list', 'user_id'), ofFlightApp)

/** A defect that the pilot has entered from flight photos; it goes up with their record. */
export const flightDangers = table(
  'olvu_flight_danger',
  {
    id: 'id',
    ...texts('dangerRecordType', 'recordStartTimeStr', 'recordUserId', 'recordTower', 'recordTower_name'),
    ...texts('sdss', 'sblx', 'sdsb', 'sbbj', 'sdssstr', 'sblxstr', 'sdsbstr', 'sbbjstr'),
    ...texts('dangerScale', 'recordRemarks', 'defectType', 'flightType'),
  },
  { ...ofFlightApp, indexes: [['recordUserId']] },
)
export type FlightDanger = RowOf<typeof flightDangers>
/** The photos of such defects: `opid` is the defect, `opfileId` the photo that the rest is copied from. */
export const flightDangerFiles = table(
  'olvu_flight_dangerFile',
  {
    id: 'id',
    opid: 'id',
    opfileId: 'id',
    ...towerAndPilot,
    ...texts('filepath', 'smallfile', 'taketime', 'partcode', 'partname', 'refilename'),
  },
  { ...ofFlightApp, indexes: [['opid'], ['opfileId']] },
)

/** "trevofile" is the flight app's mark for a file that there will never be. */
export const hasFile = (path?: string): path is string => !!path && path !== 'trevofile'
/** The flight app writes bare paths. */
export const fileUrl = (path: string) => (path.startsWith('/') ? `file://${path}` : path)
/**
 * The address of a photo. If the drone's memory card is connected, it is that of the photo on the card. If not, it is
 * that of the full file or the thumbnail on the phone, and nothing if the phone lacks this file.
 */
export function flightPhotoFile(photo: PhotoRow, size: 'filepath' | 'smallfile', sdCardPath?: string) {
  const hasCard = sdCardPath && sdCardPath !== '0'
  if (hasCard) return `file://${sdCardPath}/${photo.djfilename}`
  return hasFile(photo[size]) ? fileUrl(photo[size]) : undefined
}
/** Also for rows from a server, whose code may be a number. */
export const isOnRoute = (row: { flightType?: string }) => String(row.flightType) === '2'
export const isFinished = (row: FlightRow) => row.opstatus === '2'
export const flownOffline = (row: FlightRow) => row.spare_tab1 === '1'

/**
 * How many photos a record has, and what they have or lack. A file that there will never be ("trevofile") counts
 * neither as there nor as lacking.
 */
interface Tally {
  all: number
  /** With their full file, and with their thumbnail. */
  full: number
  small: number
  /** Without the full file, without the thumbnail, and without both. */
  noFull: number
  noSmall: number
  noFile: number
  /** Not assigned to a part of the tower. */
  noPart: number
  unsent: number
}
export type FlightRecord = FlightRow & { photos: Tally }
const tallied = `count(1) AS "all",
  sum(coalesce(FILEPATH, '') NOT IN ('', 'trevofile')) AS "full",
  sum(coalesce(SMALLFILE, '') NOT IN ('', 'trevofile')) AS small,
  sum(coalesce(FILEPATH, '') = '') AS noFull,
  sum(coalesce(SMALLFILE, '') = '') AS noSmall,
  sum(coalesce(FILEPATH, '') = '' AND coalesce(SMALLFILE, '') = '') AS noFile,
  sum(coalesce(PARTCODE, '') = '') AS noPart,
  sum(coalesce(save_flag, '') = '') AS unsent`
const noPhotos: Tally = { all: 0, full: 0, small: 0, noFull: 0, noSmall: 0, noFile: 0, noPart: 0, unsent: 0 }

/** The user's records: the unfinished ones first, then by their time. */
export async function myFlights(where: Parameters<typeof flights.all>[0] = {}): Promise<FlightRecord[]> {
  const opuserid = context.user.id
  const rows = await flights.all({ ...where, opuserid }, { order: 'OPSTATUS, INTIME, rowid' })
  const tallies = await flightDb.all<Tally & { opid: string }>(
    `SELECT OPID AS opid, ${tallied} FROM olvu_flight_opfile
      WHERE OPID IN (SELECT ID FROM olvu_flight_op WHERE OPUSERID = ?) GROUP BY OPID`,
    [opuserid],
  )
  const byRecord = new Map(tallies.map(({ opid, ...tally }) => [opid, tally]))
  return rows.map(row => ({ ...row, photos: byRecord.get(row.id) ?? noPhotos }))
}
/** Whether a photo of the record, or its thumbnail, is still on the drone. */
export const needsDownload = ({ photos }: FlightRecord) => photos.noFull + photos.noSmall > 0

/** The whole rows of a record's track, whatever their columns are. */
export const trackOf = (opid: string) => flightDb.all<object>('SELECT * FROM olvu_flight_dwjl WHERE OPID = ?', [opid])

/**
 * The user's defects that go up with a record: those entered from its photos, and those of its tower whose flight
 * photos have all been deleted since. The tower may be named by the defect or only by the copies of its photos: where
 * two circuits share a structure, the defect may name the other circuit's tower.
 */
export const dangersOf = ({ id, opobjid }: FlightRow) => {
  const itsFlightPhotos = `SELECT 1 FROM olvu_flight_dangerFile copy JOIN olvu_flight_opfile photo ON photo.ID = copy.opfileId
    WHERE copy.opid = olvu_flight_danger.id`
  const ofTower = 'recordTower = ? OR id IN (SELECT opid FROM olvu_flight_dangerFile WHERE opobjid = ?)'
  return flightDangers.select(
    `WHERE recordUserId = ? AND (EXISTS (${itsFlightPhotos} AND photo.OPID = ?)
      OR (${ofTower}) AND NOT EXISTS (${itsFlightPhotos}))
      ORDER BY rowid`,
    [context.user.id, id, opobjid, opobjid],
  )
}
/** Writes a defect together with copies of the rows of its photos. */
export async function addFlightDanger(danger: FlightDanger, photoIds: string[]) {
  const photos = await flightPhotos.all({ id: photoIds })
  const copies = photoIds.flatMap(opfileId => {
    const photo = photos.find(({ id }) => id === opfileId)
    return photo ? { ...photo, id: makeId(), opid: danger.id, opfileId } : []
  })
  await uavdb.transaction([flightDangers.insert(danger), flightDangerFiles.insert(copies)])
}
export const removeDangers = (id: string[]) => [flightDangers.remove({ id }), flightDangerFiles.remove({ opid: id })]

/** Deletes records with their photos' rows and their tracks; files and defects stay. */
export const removeFlights = (id: string[]) =>
  uavdb.transaction([flights.remove({ id }), flightPhotos.remove({ opid: id }), flightPoints.remove({ opid: id })])

/**
 * The flight app makes and fills the table of flights; an older one made it without the columns for towers of several
 * circuits. Adding one fails where it is there already, or where nothing has been flown yet.
 */
export async function addColumAction() {
  for (const column of ['ttshFlag varchar(10)', 'ttshIds varchar(500)'])
    await uavdb.run(`ALTER TABLE olvu_flight_op ADD COLUMN ${column}`).catch(() => {})
}
