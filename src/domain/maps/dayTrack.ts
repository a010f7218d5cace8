import { busy, toast } from '@/core/feedback'
import { httpBare } from '@/core/http'
import { asList } from '@/core/locals'
import { type FieldMap, type Mark, point } from '@/kit/map/map'
import { trackReplay } from '@/kit/map/replay'
import { staffKindOf } from './staff'
import { carPictures, stopPictures } from './pictures'

export interface TrackFix {
  /** "yyyy-MM-dd HH:mm:ss" */
  dwsj?: string
  jdgps: string
  wdgps: string
}
export interface Playback {
  /** The text below each stop; an empty one shows nothing. If this is left out, each stop shows its number. */
  labels?: (fixes: TrackFix[]) => string[]
  labelColor?: string
  /** An open window stays open, though it may hide part of the way. */
  keepsWindow?: boolean
}
function stopPicture(index: number, count: number) {
  if (index === 0) return stopPictures.start
  return index === count - 1 ? stopPictures.end : stopPictures.middle
}

/** Replays where somebody has been; the next replay takes the place of the last one. */
export function peopleTracks(map: FieldMap, { labels, labelColor, keepsWindow }: Playback = {}) {
  const movementInit = trackReplay(map)
  return async function showXunjianline(id: string, positionId?: unknown) {
    const params = { type: '0', id }
    const answer = await busy('加载中...', () =>
      httpBare<TrackFix[]>({ method: 'get', url: '/map/xunjianline', params }),
    )
    const fixes = asList(answer).filter(fix => point(fix.jdgps, fix.wdgps))
    if (!fixes.length) return toast('暂无轨迹', 'bottom')
    if (!keepsWindow) map.info = undefined
    const path = fixes.map(fix => point(fix.jdgps, fix.wdgps)!)
    const texts = labels?.(fixes)
    const stops = path.map((at, index): Mark => {
      const picture = stopPicture(index, path.length)
      // the map may hide a number that would cover another, but none of the few texts
      const text = texts?.[index]
      return { id: `fix ${index}`, at, picture, label: text ?? String(index + 1), labelColor, front: !!text }
    })
    movementInit({ path, stops, car: carPictures[staffKindOf(positionId)], color: '#EDF508' })
  }
}
