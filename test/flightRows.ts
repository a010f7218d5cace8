import type { FlightRecord, FlightRow } from '@/domain/local/flights'

/** A flight at a tower of 220kV泉东线, as the flight app leaves it; what is not said is as after a good flight by hand. */
export interface Flown extends FlightRow {
  tower?: number
  /** The part of each photo. */
  parts?: string[]
  /** How many of the last photos are still on the drone, and how many have no part. */
  onDrone?: number
  noPart?: number
}
const picture = (text: string) =>
  `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 100 100"><rect width="100" height="100" fill="#9cc3e6"/><path d="M50 12 34 92M50 12l16 80M28 34h44M32 54h36" stroke="#345" stroke-width="3" fill="none"/><text x="4" y="97" font-size="9">${text}</text></svg>`,
  )}`
const partNames = ['塔全貌', '绝缘子串', '基础', '跳线']

/** The rows of such flights by table; `file` answers the path of each picture. */
export function rowsOfFlights(flown: Flown[], file: (name: string) => string) {
  const each = flown.map(({ tower = 1, parts = ['1', '2', '2'], onDrone = 0, noPart = 0, ...given }) => {
    const number = String(tower).padStart(3, '0')
    const record = {
      opobjid: `l-qd-${number}`,
      opobjname: `220kV泉东线${number}号杆塔`,
      opuserid: 'u-chenfei',
      flightType: '1',
      ...given,
    }
    const { id, opobjid, opobjname, opuserid, flightType } = record
    const minute = `2026-05-11 09:${number.slice(1)}`
    const photos = parts.map((partcode, at) => ({
      id: `${id}-${at}`,
      opid: id,
      opobjid,
      opobjname,
      opuserid,
      flightType,
      lineName: '220kV泉东线',
      towerNo: number,
      taketime: `${minute}:1${at % 10}`,
      djfilename: `${id}-${at}.JPG`,
      ...(at < parts.length - noPart && { partcode, partname: partNames[Number(partcode) - 1] }),
      ...(at < parts.length - onDrone && {
        filepath: file(`${id}-${at}.jpg`),
        smallfile: file(`${id}-${at}-small.jpg`),
      }),
    }))
    const usual = { tower_no: number, line_name: '220kV泉东线', intime: `${minute}:00`, outtime: `${minute}:50` }
    return {
      record: { ...usual, opstatus: '2', major: '1', ...record },
      photos,
      point: { id: `${id}-point`, opid: id },
    }
  })
  return {
    olvu_flight_op: each.map(one => one.record),
    olvu_flight_opfile: each.flatMap(one => one.photos),
    olvu_flight_dwjl: each.map(one => one.point),
  }
}
/** For a sample's `rows`. */
export const flightRows = (...flown: Flown[]) => rowsOfFlights(flown, picture)
/** The sample of a screen that is opened with one such flight, under that name. */
export function flightSample<Name extends string>(name: Name, flown: Flown, as = 'chenfei') {
  const rows = flightRows({ opuserid: `u-${as}`, ...flown })
  const [all, lacking] = [rows.olvu_flight_opfile.length, flown.onDrone ?? 0]
  const photos = {
    all,
    full: all - lacking,
    small: all - lacking,
    noFull: lacking,
    noSmall: lacking,
    noFile: lacking,
    noPart: 0,
    unsent: all,
  }
  return { as, rows, params: { [name]: { ...rows.olvu_flight_op[0], photos } } as Record<Name, FlightRecord> }
}
