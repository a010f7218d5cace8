import { reactive } from 'vue'
import { metresBetween } from '@/core/distance'
import type { Position } from '@/core/position'
import { mapWithWindows } from '@/domain/maps/windows'
import { point, type Point } from '@/kit/map/map'
import { phone } from '@/plugins/phone'
import { track, type TrackState } from '@/plugins/track'
import { askTower } from '../shared/towerSearch'
import { towersWithWindows } from '../shared/towerWindow'
import { followMe } from './followMe'
import { barePosition, trace } from './service'

/** The towers around the user are asked for again when he has moved so many metres. */
const askAgainAfter = 500
/** When the request for the towers has failed, it is sent again after so many milliseconds. */
const retryAfter = 60_000

/** The recorder's map: the user and what the track service says of him, and the towers around him. */
export function recorderMap() {
  const map = mapWithWindows({ zoom: 15, rested: move => me.rested(move) })
  const towers = towersWithWindows(map)
  const me = followMe(map)
  const status = reactive({ bars: 0, position_now: undefined as TrackState | undefined })

  /** Where the towers were last asked for. */
  let askedAt: Point | undefined
  /** When that request failed, if it did. */
  let failedAt: number | undefined
  function updateMyPosition(position: Position, direction?: string | number) {
    me.show(position, direction)
    const at = point(position.lontitude, position.latitude)
    if (!at || phone.isCutOff()) return
    const isNear = askedAt && metresBetween(askedAt[1], askedAt[0], at[1], at[0]) < askAgainAfter
    const isRetryDue = failedAt !== undefined && Date.now() - failedAt >= retryAfter
    if (isNear && !isRetryDue) return
    askedAt = at
    failedAt = undefined
    void towers.queryTowerByDrag({ x: at[0], y: at[1] }).catch(() => (failedAt = Date.now()))
  }
  const askState = () => trace(track.state).catch(() => undefined)
  const placeOf = ({ gpsjd, gpswd }: TrackState) => ({ lontitude: gpsjd, latitude: gpswd })

  return {
    map,
    status,
    pauseFollowing: me.pause,
    /** Shows what the track service says. A timer runs this, so a failure opens no alert. */
    async updatePageViewInfo() {
      const state = await askState()
      if (!state) return
      if ((state.signal ?? '') !== '') status.bars = Number(state.signal)
      const position = state.gpsjd ? placeOf(state) : await barePosition({ quiet: true })
      status.position_now = state
      updateMyPosition(position, state.direction)
    },
    async getMyPosition() {
      me.resume()
      askedAt = undefined
      const state = await askState()
      if (!state) return
      if (!state.gpsjd) return updateMyPosition(await barePosition())
      status.position_now = state
      updateMyPosition(placeOf(state), state.direction)
    },
    /** Shows a tower that the user searches for. The track keeps its target. */
    async searchTower() {
      const tower = await askTower()
      if (tower && towers.showTower(tower)) me.pause()
    },
  }
}
