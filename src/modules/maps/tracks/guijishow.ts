import { reactive } from 'vue'
import { context } from '@/core/context'
import { alert, busy } from '@/core/feedback'
import { asList } from '@/core/locals'
import type { NoPosition, Position } from '@/core/position'
import { every, whetherShown } from '@/core/screens'
import type { TrackTarget } from '@/domain/towers/navigation'
import { loadOnce } from '@/kit/load'
import { createMap, isPlace, point } from '@/kit/map/map'
import { hear } from '@/kit/voice/voiceNotes'
import { track } from '@/plugins/track'
import { followMe } from './followMe'
import { endPicture, markPicture, startPicture } from './pictures'
import { type CloudMark, type CloudTrack, trackDetail, type TrackDetail, tracksToTower } from './requests'
import { barePosition, trace } from './service'
import { lengthText } from './words'

export interface ViewerParams {
  root_guijiTower: TrackTarget
  /** Where the user is, if the opener knows. */
  item?: Position
}
const startZoom = 14

const summary = (track: CloudTrack) => ({
  ...track,
  minites: Math.floor((Number(track.longTime) || 0) / 60),
  distance: lengthText(track.distanceAll, '公里', 2),
})

function markPanel({ type, filepath, remarks }: CloudMark) {
  const paths = (filepath ?? '').split(',').filter(Boolean)
  const files = paths.map(path => (path.includes('http') ? path : context.serverStaticUrl + path))
  return {
    remarks: remarks ?? '',
    pictures: Number(type) === 2 ? files : [],
    voices: Number(type) === 3 ? files : [],
  }
}

/** Shows the tracks that colleagues have recorded to a tower, and where the user is. */
export function guijishowCtrl({ root_guijiTower, item }: ViewerParams) {
  const view = reactive({
    records: [] as ReturnType<typeof summary>[],
    shownId: '',
    listOpen: false,
    mark: undefined as ReturnType<typeof markPanel> | undefined,
    /** How many points of the shown track have no coordinates. */
    gaps: 0,
  })
  const map = createMap({
    center: point(item?.lontitude, item?.latitude),
    zoom: startZoom,
    tapped: touched => showMark(touched?.data as CloudMark | undefined),
    rested: move => (move.byHand ? showMark() : me.rested(move)),
  })
  const [line, marks] = [map.layer('line'), map.layer('marks')]
  line.tappable = false
  /** The user's mark. The map follows it, and pauses for a while when he moves the map himself. */
  const me = followMe(map)

  /** Opens the panel of a mark, or closes it where the user has tapped or moved the map itself. */
  function showMark(mark?: CloudMark) {
    me.pause()
    Object.assign(view, { listOpen: false, mark: mark && markPanel(mark) })
  }

  function drawLine(points: NonNullable<TrackDetail['pointList']>) {
    /** Longitudes and latitudes by turns: the map takes long lines in this form. */
    const row: number[] = []
    for (const { lntGps, latGps } of points) {
      const lng = Number(lntGps)
      const lat = Number(latGps)
      if (isPlace(lng, lat)) row.push(lng, lat)
    }
    view.gaps = points.length - row.length / 2
    const [first, last] = [points[0], points.at(-1)].map(at => point(at?.lntGps, at?.latGps))
    if (!first) return
    me.pause()
    map.moveTo(first, startZoom)
    line.put([{ id: 'start', at: first, picture: startPicture, label: '起点' }])
    // a line across a missing point would show a way that nobody has gone
    if (view.gaps || points.length < 2) return
    line.put([
      { id: 'path', row, color: '#08bd3b', width: 4 },
      { id: 'end', at: last!, picture: endPicture, label: '终点' },
    ])
  }
  function drawMarks(markList: CloudMark[]) {
    const placed = markList.flatMap((mark, index) => {
      const at = point(mark.jdGps, mark.wdGps)
      const name = `轨迹标记${index + 1} ${mark.remarks ?? ''}`
      return at ? [{ id: String(index), at, name, picture: markPicture(mark.type), data: mark }] : []
    })
    marks.put(placed)
    map.unplaced = markList.length - placed.length
  }

  const details = new Map<string, TrackDetail>()
  async function showTrack(id: string) {
    line.clear()
    marks.clear()
    map.unplaced = 0
    Object.assign(view, { shownId: id, mark: undefined, gaps: 0 })
    const detail = details.get(id) ?? (await busy('', () => trackDetail(id)))
    if (!detail) return
    details.set(id, detail)
    drawLine(asList(detail.pointList))
    drawMarks(asList(detail.markList))
  }
  const loading = loadOnce(async () => {
    if (!view.records.length) {
      view.records = (await tracksToTower(root_guijiTower)).map(summary)
      view.listOpen = view.records.length > 0
    }
    if (view.records.length) await showTrack(view.shownId || view.records[0].id)
  })
  async function changeRecord(id: string) {
    if (id === view.shownId) return
    view.shownId = id
    loading.ready = false
    await loading.again()
  }

  /** That the phone has no position is told once, not with every update. */
  let toldOfNoPosition = false
  const isShown = whetherShown()
  async function getMyPosition({ byTimer = false } = {}) {
    if (!byTimer) me.resume()
    const direction = await trace(track.direction).catch(() => undefined)
    if (direction === undefined) return
    try {
      me.show(await barePosition({ quiet: true }), direction)
      toldOfNoPosition = false
    } catch (failure) {
      // checked only after the failure: another update that was begun meanwhile may have told the user already
      if (!isShown() || (byTimer && toldOfNoPosition)) return
      toldOfNoPosition = true
      void alert('实时定位', (failure as NoPosition).reason)
    }
  }

  // the compass, for `track.direction`
  track.sensorOn().catch(() => {})
  if (item) me.show(item)
  every(1200, () => getMyPosition({ byTimer: true }))

  return {
    map,
    view,
    loading,
    changeRecord,
    getMyPosition,
    pauseFollowing: me.pause,
    showRecordList: () => void Object.assign(view, { listOpen: true, mark: undefined }),
    playVoice: hear,
  }
}
