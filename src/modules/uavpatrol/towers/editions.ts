import type { Server } from '@/core/http'
import type { FlightRecord } from '@/domain/local/flights'

/** What differs between the tower list of a city and that of a province. */
export interface Edition {
  server: Server
  /** The addresses of the requests about a plan begin so. */
  plansUrl: string
  /** The addresses of the requests about a tower's parts and routes begin so. */
  partsUrl: string
  /** Gives the parameters of the flight app. */
  machineUrl: string
  /** Addresses on the same server that the flight app itself calls, by the names under which it looks for them. */
  calls: Record<string, string>
  /** Which finished records on the phone are added to the server's count of patrolled towers. */
  countsAsPatrolled: (record: FlightRecord) => boolean
  /** Towers can be flown on stored routes too, and a flight that broke off can go on. Else all is flown by hand. */
  withRoutes?: boolean
  /** The position of a tower can be checked and corrected. */
  withCheck?: boolean
  /** When all towers of a plan are done, the pilot is asked whether its airspace is to be given back. */
  withAirspace?: boolean
  localDetail: 'flightReocedDetail' | 'provinceFlightReocedDetail'
  sentDetail: 'patrolFinishDetail' | 'provincePatrolFinishDetail'
}

export const editions: Record<'city' | 'province', Edition> = {
  city: {
    server: 'main',
    plansUrl: '/flightTaskDay',
    partsUrl: '/towerParts',
    machineUrl: '/machine/getMachine',
    calls: { updateTaskDayTower: '/flightTaskDay/updateTaskDayTower' },
    countsAsPatrolled: record => record.photos.unsent > 0,
    withRoutes: true,
    localDetail: 'flightReocedDetail',
    sentDetail: 'patrolFinishDetail',
  },
  province: {
    server: 'cloud',
    plansUrl: '/plantask/app/flightTaskDay',
    partsUrl: '/autoflight/app/towerParts',
    machineUrl: '/autoflight/app/towerParts/getMachine',
    calls: {
      updateTowerSide: '/base/app/updateTowerSide',
      updateTaskDayTower: '/plantask/app/flightTaskDay/updateTaskDayTower',
      gb28281Url: '/uavequipment/app/uavmatmaterial/',
    },
    countsAsPatrolled: () => true,
    withCheck: true,
    withAirspace: true,
    localDetail: 'provinceFlightReocedDetail',
    sentDetail: 'provincePatrolFinishDetail',
  },
}
