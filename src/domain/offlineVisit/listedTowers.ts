import { dangersAt, type LocalDanger } from '@/domain/local/dangers'
import { distanceBand, type LocalTower, metresTo, type Point } from '@/domain/local/towers'

type Placed = Pick<LocalTower, 'latitude_gps' | 'longitude_gps'>
export interface Measured {
  /** In round figures, and in metres. */
  distance: string
  distanceNum: number
}
/**
 * Towers with their distance, nearest first; those that have no coordinates come last. With `joint` "以" the distance
 * reads "50米以内", without it "50米内". Under trees there may be no position: they then stay in their order.
 */
export function nearestFirst<T extends Placed>(rows: T[], at: Point | undefined, joint: '以' | ''): (T & Measured)[] {
  if (!at) return rows.map(row => ({ ...row, distanceNum: NaN, distance: '未知' }))
  const rank = ({ distanceNum }: Measured) => (Number.isNaN(distanceNum) ? Number.MAX_VALUE : distanceNum)
  return rows
    .map(row => {
      const distanceNum = metresTo(at, row)
      return { ...row, distanceNum, distance: distanceBand(distanceNum, joint) }
    })
    .sort((a, b) => rank(a) - rank(b))
}

/** Gives each tower of a list the problems that were recorded there, where there are any. */
export async function withDangers<T>(rows: T[], towerId: (row: T) => string) {
  const allDangers = await dangersAt(rows.map(towerId))
  return rows.map((row): T & { dangers?: LocalDanger[] } => {
    const dangers = allDangers.filter(danger => danger.recordTower === towerId(row))
    return { ...row, ...(dangers.length ? { dangers } : {}) }
  })
}

/**
 * Where the user is, for a list of towers that the phone itself holds. To `find` that out takes seconds, and a tower just
 * checked out of would offer its visit again meanwhile: `renewing` therefore renews the rows first as seen from the
 * place before, if there is one. The list has to ask `at` before anything else.
 */
export function placeOfList<P>(find: (quiet?: true) => Promise<P | undefined>) {
  let known: { place: P | undefined } | undefined
  let isFound = false
  let latest: Promise<{ place: P | undefined }> | undefined
  // under trees a position may not come: then the one before goes on counting
  const look = (quiet?: true) => (latest = find(quiet).then(place => (known = { place: place ?? known?.place })))
  return {
    at: async () => (isFound && known ? known : await look()).place,
    async renewing(renew: () => Promise<void>) {
      function renewFromKnown() {
        isFound = true
        const renewal = renew()
        isFound = false
        return renewal
      }
      const looking = look(true) // the user has only come back to the list
      if (known) await renewFromKnown()
      await looking
      // a load that the user has called for meanwhile finds his place itself
      if (latest === looking) await renewFromKnown()
    },
  }
}
