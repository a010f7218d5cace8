import { busy, toast } from '@/core/feedback'
import { httpBare } from '@/core/http'
import { asList } from '@/core/locals'
import { type FieldMap, type Mark, point } from '@/kit/map/map'
import { trackReplay } from '@/kit/map/replay'
import { kindOf } from './staff'
import { carPictures, stopPictures } from './pictures'

interface TrackFix {
  jdgps: string
  wdgps: string
}

/** Replays where somebody has been; the next replay takes the place of the last one. */
export function peopleTracks(map: FieldMap) {
  const movementInit = trackReplay(map)
  return async function showXunjianline(id: string, positionId: unknown) {
    const params = { type: '0', id }
    const fixes = await busy('加载中...', 60_000, () =>
      httpBare<TrackFix[]>({ method: 'get', url: '/map/xunjianline', params }),
    )
    const path = asList(fixes)
      .map(fix => point(fix.jdgps, fix.wdgps))
      .filter(at => at !== undefined)
    if (!path.length) return toast('暂无轨迹', 'bottom')
    // the window would hide the way
    map.info = undefined
    const stops = path.map((at, index): Mark => {
      const place = index === 0 ? 'start' : index === path.length - 1 ? 'end' : 'middle'
      return { id: `fix ${index}`, at, picture: stopPictures[place], label: String(index + 1) }
    })
    movementInit({ path, stops, car: carPictures[kindOf(positionId)], color: '#EDF508' })
  }
}
