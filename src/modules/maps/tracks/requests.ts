import { asList } from '@/core/locals'
import type { TrackTarget } from '@/domain/towers/navigation'
import type { Degrees } from '@/domain/towers/records'
import { unrefusedBare } from '@/kit/load'
import type { AssumedOfTrack } from './assumed'

/** A track on the server. */
export interface CloudTrack extends AssumedOfTrack {
  id: string
  /** Who recorded it. */
  userId?: string
  targetTowerId?: string
  targetTowerName?: string
  /** `longTime` is in seconds, `distanceAll` in metres. */
  longTime?: string | number
  distanceAll?: string | number
}
export interface CloudMark {
  jdGps?: Degrees
  wdGps?: Degrees
  /** 1 text, 2 photo, 3 voice. */
  type?: string | number
  /** Paths on the static server or full addresses, joined by commas. */
  filepath?: string
  remarks?: string
}
export interface TrackDetail {
  pointList?: { lntGps?: Degrees; latGps?: Degrees }[]
  markList?: CloudMark[]
}

export async function tracksToTower({ id: targetTowerId, recordId }: TrackTarget) {
  const params = { targetTowerId, id: recordId || undefined }
  return asList(await unrefusedBare<CloudTrack[]>({ method: 'get', url: '/bas/getGuijiListByTowerId', params }))
}
export const trackDetail = (id: string) =>
  unrefusedBare<TrackDetail | ''>({
    method: 'get',
    url: '/bas/getGuijiPointByGuijiId',
    params: { id },
    timeout: 200_000,
  })
