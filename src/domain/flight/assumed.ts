import { http, type Request } from '@/core/http'
import { asList } from '@/core/locals'
import type { FlightDanger, FlightRow } from '@/domain/local/flights'

// No server is known to speak these: see docs/servers/.

/**
 * The cloud lists the plans of both kinds of drone at one address. We assume that `tourCategory` tells them apart, as
 * it does for their records.
 */
export const tourCategory = { rotor: '1', fixedWing: '2' }

/** The end of the address for a flight's photos. The cloud is known to use it, the main server is assumed to. */
export const uploadWay = (routeRecord: boolean) => (routeRecord ? 'uploadImages' : 'handUploadImages')

/** A photo as a record or a defect names it: `imgName` is the name that the server has given it. */
export interface NamedPhoto {
  id: string
  imgName: string
  partCode?: string
  partname?: string
  takeTime?: string
}
export interface FlightPost extends Omit<FlightRow, 'upload_flag'> {
  /** 1 with the thumbnails, 2 with the full photos. */
  uploadType: 1 | 2
  fileFolder: string
  photos: NamedPhoto[]
  points: object[]
  dangers: (FlightDanger & { photos: NamedPhoto[] })[]
}

const recordsOf = (cloud: boolean) =>
  cloud
    ? ({ server: 'cloud', path: '/plantask/app/patrolRecord' } as const)
    : ({ server: 'main', path: '/patrolRecord' } as const)

/** The record itself, after its photos. */
export function recordPost(cloud: boolean, json: FlightPost): Request {
  const { server, path } = recordsOf(cloud)
  return { method: 'post', server, url: `${path}/uploadFlightRecord`, json, timeout: 60_000 }
}

/** Whether the server lists the record. Its photos, which go up first, do not put it on the list. */
export async function postArrived(cloud: boolean, { id, opuserid, opobjid }: FlightPost) {
  const { server, path } = recordsOf(cloud)
  const params = { opuserid, opobjid, ...(cloud && { tourCategory: tourCategory.rotor }) }
  const answer = await http<{ opid?: string }[]>({ method: 'post', server, url: `${path}/list`, params, quiet: true })
  return asList(answer.t).some(({ opid }) => opid === id)
}
