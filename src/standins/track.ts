import { onLogout } from '@/core/context'
import { qavdb } from '@/core/database'
import { getNowFormatDate } from '@/core/dates'
import { metresBetween } from '@/core/distance'
import { makeId } from '@/core/ids'
import { unexpected } from '@/core/unexpected'
import { isPaused, openTracks, trackMarks, trackPoints, tracks } from '@/domain/local/tracks'
import { type Fix, isRough, phone } from '@/plugins/phone'
import type { TrackEnd, TrackState } from '@/plugins/track'
import type { Commands } from '.'
import { otherDatums } from './place'

// The track service: collects positions for the one track that records, in the tables it shares with the client's
// screens. Each point is written with the totals it brings, so a page that is loaded anew goes on from the rows.

/** The track that records or is paused. */
interface OpenTrack {
  id: string
  points: number
  metres: number
  /** Seconds recorded before the latest start. */
  seconds: number
  /** When the latest start was; nothing while the track is paused. */
  since?: number
  /** The last point since the latest start. */
  lastPoint?: Fix
}
/** What the `status` of a track's row says. */
const status = { recording: 1, paused: 2, finished: 0 }
let open: OpenTrack | undefined
export const isRecording = () => open?.since !== undefined
let fix: Fix | undefined
let compass = false
let heading: number | undefined

let lastTurn: Promise<unknown> = Promise.resolve()
/** Commands and positions are dealt with in the order they came. */
function inTurn<T>(work: () => T | Promise<T>) {
  const done = lastTurn.then(work).finally(watchAsNeeded)
  lastTurn = done.catch(() => {})
  return done
}

let unwatch: (() => void) | undefined
/** Positions cost battery: they are followed only for an open track, and for the compass. */
function watchAsNeeded() {
  if (open || compass) {
    unwatch ??= watch()
    return
  }
  unwatch?.()
  unwatch = undefined
  fix = undefined
}
function watch() {
  // beside the client's own watch, this one reports nothing until the phone moves: so a first fix is asked for
  phone.fix().then(
    first => {
      if (unwatch && !fix) moved(first)
    },
    () => {},
  )
  return phone.watchFix(moved)
}
function moved(to: Fix) {
  fix = to
  inTurn(() => (isRecording() ? addPoint(open!, to) : undefined)).catch(unexpected)
}
function turned(event: Event) {
  const { alpha } = event as DeviceOrientationEvent
  if (alpha !== null) heading = 360 - alpha
}
function setCompass(on: boolean) {
  compass = on
  heading = undefined
  if (on) addEventListener('deviceorientationabsolute', turned)
  else removeEventListener('deviceorientationabsolute', turned)
}

async function read(id: string): Promise<OpenTrack> {
  const row = await tracks.one({ id })
  // rejects with the text itself, not with an Error, as the phone's service does: the user is shown it
  if (!row) return Promise.reject('没有找到该轨迹，请重新采集')
  return { id, points: row.point_nums ?? 0, metres: row.distance_all ?? 0, seconds: row.long_time ?? 0 }
}
const secondsOf = ({ seconds, since = Date.now() }: OpenTrack) => seconds + Math.round((Date.now() - since) / 1000)

async function start(id: string) {
  if (open?.id === id && isRecording()) return
  const track = await read(id)
  await qavdb.transaction([tracks.update({ id }, { status: status.recording })])
  open = { ...track, since: Date.now() }
  if (fix) await addPoint(open, fix)
}
/** Takes up the user's open track, where the page has been loaded anew since it was started. */
async function goOn() {
  const [row] = open ? [] : await openTracks()
  if (!row) return
  if (isPaused(row)) open = await read(row.id)
  else await start(row.id)
}
// the track goes on when its owner is back: where the next user goes is no part of it
onLogout(() => {
  void inTurn(() => {
    open = undefined
    if (compass) setCompass(false)
  })
})

async function addPoint(track: OpenTrack, at: Fix) {
  const { id, lastPoint: from } = track
  const distance = from ? metresBetween(from.latitude, from.longitude, at.latitude, at.longitude) : 0
  const seconds = secondsOf(track)
  // a phone at rest jitters, and a rough fix may lie far from the way: neither is a new point, but its time counts
  if (isRough(at) || (from && distance < 3)) {
    await qavdb.transaction([tracks.update({ id }, { long_time: seconds })])
    return
  }
  const [points, metres] = [track.points + 1, track.metres + distance]
  const { googlejd, googlewd, baidujd, baiduwd } = otherDatums(at)
  const speed = at.speed ?? 0
  const altitude = at.altitude ?? null
  const heightBefore = from?.altitude ?? altitude
  const rise = altitude === null || heightBefore === null ? 0 : altitude - heightBefore
  await qavdb.transaction([
    trackPoints.insert({
      id: makeId(),
      placemark_id: id,
      time: getNowFormatDate(),
      lat_gps: at.latitude,
      lnt_gps: at.longitude,
      lat_baidu: baiduwd,
      lng_baidu: baidujd,
      lat: googlewd,
      lnt: googlejd,
      sort: points,
      distance,
      distance_start: metres,
      speed,
      altitude,
    }),
    tracks.update({ id }, { point_nums: points, distance_all: Math.round(metres), long_time: seconds }),
    { sql: addToTotals, params: [id, speed, altitude, rise] },
  ])
  Object.assign(track, { points, metres, lastPoint: at })
}
/**
 * The averages and extremes are carried on from point to point: to add up all points each second would be too slow for
 * a day's track. Runs after the update that counts the new point.
 */
const addToTotals = `UPDATE ${tracks.name} SET
  avg_speed = (coalesce(avg_speed, 0) * (point_nums - 1) + ?2) / point_nums,
  max_speed = max(coalesce(max_speed, 0), ?2),
  avg_altitude = coalesce((avg_altitude * (point_nums - 1) + ?3) / point_nums, avg_altitude, ?3),
  max_altitude = coalesce(max(max_altitude, ?3), max_altitude, ?3),
  min_altitude = coalesce(min(min_altitude, ?3), min_altitude, ?3),
  total_climb = coalesce(total_climb, 0) + max(?4, 0),
  total_decline = coalesce(total_decline, 0) + max(-?4, 0)
  WHERE id = ?1`

/** Ends the collecting, and writes the totals together with the track's new state. */
async function halt(id: string, state: Parameters<typeof tracks.update>[1]) {
  const track = open?.id === id ? open : await read(id)
  const seconds = secondsOf(track)
  const totals = {
    long_time: seconds,
    distance_all: Math.round(track.metres),
    kilometres: Math.round(track.metres) / 1000,
    point_nums: track.points,
    mark_num: await trackMarks.count({ placemark_id: id }),
    track_num: 1,
  }
  await qavdb.transaction([tracks.update({ id }, { ...totals, ...state })])
  Object.assign(track, { seconds, since: undefined })
}

/** By the numbers under which `plugins/track.ts` calls them. */
const operations: Commands = {
  // start, or go on after a pause
  async '1'({ traceId }: TrackEnd) {
    await start(traceId)
    return 'ok'
  },
  // pause
  async '2'({ traceId }: TrackEnd) {
    await halt(traceId, { status: status.paused })
    return 'ok'
  },
  // stop
  async '0'({ traceId, ...end }: TrackEnd) {
    await halt(traceId, { ...end, status: status.finished, end_time: getNowFormatDate() })
    if (open?.id === traceId) open = undefined
    return 'ok'
  },
  // where the phone is, and how the recording goes
  async '9'(): Promise<TrackState> {
    await goOn()
    const accuracy = fix?.accuracy ?? 0
    return {
      gpsjd: String(fix?.longitude ?? ''),
      gpswd: String(fix?.latitude ?? ''),
      ...(fix ? otherDatums(fix) : { googlejd: '', googlewd: '', baidujd: '', baiduwd: '' }),
      speed: fix?.speed ?? '',
      altitude: fix?.altitude ?? '',
      distance_all: open ? Math.round(open.metres) : '',
      // five bars, and one less for each of these limits, in metres, that the fix's accuracy exceeds
      signal: fix ? 5 - [10, 20, 35, 60].filter(limit => accuracy > limit).length : '',
      direction: heading ?? fix?.heading ?? '',
    }
  },
  // the compass: on, off, and where it points
  '10': () => setCompass(true),
  '11': () => setCompass(false),
  '12': () => ({ direction: heading ?? fix?.heading ?? '' }),
}

export const commands: Commands = {
  '18': (command: string, about: TrackEnd) => inTurn(() => operations[command](about)),
}
