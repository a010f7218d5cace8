import type { Server } from '@/core/http'
import type { FlightRecord } from '@/domain/local/flights'

/** All in which the tower lists of a city and of a province differ. */
export interface Edition {
  server: Server
  /** Where the requests about a plan lie, and those about a tower's parts and routes. */
  plans: string
  parts: string
  machineUrl: string
  /** Addresses that the flight app calls by itself, on that server. */
  calls: Record<string, string>
  /** Which of the finished records on the phone count as patrolled, beside those of the server. */
  counts: (record: FlightRecord) => boolean
  /** Towers are flown on their routes too, and a begun flight is continued; else all is flown by hand. */
  withRoutes?: boolean
  withCheck?: boolean
  /** A plan that is done offers to give its airspace back. */
  withAirspace?: boolean
  localDetail: 'flightReocedDetail' | 'provinceFlightReocedDetail'
  sentDetail: 'patrolFinishDetail' | 'provincePatrolFinishDetail'
}

export const editions: Record<'city' | 'province', Edition> = {
  city: {
    server: 'main',
    plans: '/flightTaskDay',
    parts: '/towerParts',
    machineUrl: '/machine/getMachine',
    calls: { updateTaskDayTower: '/flightTaskDay/updateTaskDayTower' },
    counts: record => record.photos.unsent > 0,
    withRoutes: true,
    localDetail: 'flightReocedDetail',
    sentDetail: 'patrolFinishDetail',
  },
  province: {
    server: 'cloud',
    plans: '/plantask/app/flightTaskDay',
    parts: '/autoflight/app/towerParts',
    machineUrl: '/autoflight/app/towerParts/getMachine',
    calls: {
      updateTowerSide: '/base/app/updateTowerSide',
      updateTaskDayTower: '/plantask/app/flightTaskDay/updateTaskDayTower',
      gb28281Url: '/uavequipment/app/uavmatmaterial/',
    },
    counts: () => true,
    withCheck: true,
    withAirspace: true,
    localDetail: 'provinceFlightReocedDetail',
    sentDetail: 'provincePatrolFinishDetail',
  },
}
