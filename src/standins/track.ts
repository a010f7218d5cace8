import { defineTable, ensureTables, insertInto, qavdb } from '@/core/database'
import { getNowFormatDate } from '@/core/dates'
import { utils } from '@/core/position'
import { type Fix, phone } from '@/plugins/phone'
import type { TrackState } from '@/plugins/track'
import type { Commands } from '.'
import { otherDatums } from './place'

/**
 * The track service: collects positions for the one track that records, in the tables it shares with the client's
 * screens. They make a track's row before they start it here, and read its points when it is finished.
 */
const columns = (type: string, names: string) => Object.fromEntries(names.split(' ').map(name => [name, type]))
defineTable('BAS_C_MAP_PLACEMARK', {
  ...columns('varchar(64)', 'id status public_flag end_time'),
  ...columns('varchar(500)', 'name start_addr end_addr describe'),
  ...columns('real', 'distance_all long_time avg_speed max_speed avg_altitude max_altitude min_altitude'),
  ...columns('real', 'total_climb total_decline point_nums mark_num'),
})
defineTable('BAS_C_MAP_COORDINATES', {
  ...columns('varchar(64)', 'id placemark_id time'),
  ...columns('real', 'lat_gps lnt_gps lat_baidu lng_baidu lat lnt sort distance distance_start speed altitude'),
  ...columns('varchar(500)', 'dh_info dh_direction dh_guide'),
})
defineTable('BAS_C_MAP_MARKPOINT', columns('varchar(64)', 'id placemark_id'))

interface Recording {
  id: string
  points: number
  metres: number
  /** Seconds recorded before the latest start. */
  seconds: number
  since: number
  from?: Fix
}
let recording: Recording | undefined
export const isRecording = () => !!recording
let fix: Fix | undefined
let heading: number | undefined
let writing: Promise<unknown> = Promise.resolve()

let watching = false
/** Positions are followed from the first command on, for as long as the page lives. */
function watch() {
  if (watching) return
  watching = true
  phone.watchFix(next => {
    fix = next
    writing = writing.then(() => recording && addPoint(recording, next)).catch(console.error)
  })
}
const turned = (event: Event) => {
  const { alpha } = event as DeviceOrientationEvent
  if (alpha !== null) heading = 360 - alpha
}

async function start(id: string) {
  await ensureTables()
  const row = await qavdb.one('SELECT distance_all, long_time FROM BAS_C_MAP_PLACEMARK WHERE id = ?', [id])
  if (!row) return Promise.reject('没有找到该轨迹，请重新采集')
  const points = await qavdb.count('SELECT count(1) FROM BAS_C_MAP_COORDINATES WHERE placemark_id = ?', [id])
  recording = { id, points, metres: row.distance_all ?? 0, seconds: row.long_time ?? 0, since: Date.now() }
  if (fix) await addPoint(recording, fix)
  await qavdb.run(`UPDATE BAS_C_MAP_PLACEMARK SET status = '1' WHERE id = ?`, [id])
}

async function goOn() {
  const running = await qavdb.one(`SELECT id FROM BAS_C_MAP_PLACEMARK WHERE status = '1'`)
  if (running) await start(running.id)
}

async function addPoint(track: Recording, at: Fix) {
  const { from } = track
  const moved = from ? utils.getGPSDisance(from.latitude, from.longitude, at.latitude, at.longitude) : 0
  // a phone at rest jitters
  if (from && moved < 3) return
  track.from = at
  track.metres += moved
  const { googlejd, googlewd, baidujd, baiduwd } = otherDatums(at)
  const point = {
    id: utils.getUUID(),
    placemark_id: track.id,
    time: getNowFormatDate(),
    lat_gps: at.latitude,
    lnt_gps: at.longitude,
    lat_baidu: baiduwd,
    lng_baidu: baidujd,
    lat: googlewd,
    lnt: googlejd,
    sort: ++track.points,
    distance: moved,
    distance_start: track.metres,
    speed: at.speed ?? 0,
    altitude: at.altitude,
  }
  await qavdb.run(insertInto('BAS_C_MAP_COORDINATES', Object.keys(point)), Object.values(point))
  await addUp(track)
}
const addUp = (track: Recording) =>
  qavdb.run(
    `WITH points AS (
       SELECT speed, altitude, altitude - lag(altitude) OVER (ORDER BY sort) AS rise
       FROM BAS_C_MAP_COORDINATES WHERE placemark_id = ?1)
     UPDATE BAS_C_MAP_PLACEMARK SET distance_all = ?2, long_time = ?3,
       mark_num = (SELECT count(1) FROM BAS_C_MAP_MARKPOINT WHERE placemark_id = ?1),
       (point_nums, avg_speed, max_speed, avg_altitude, max_altitude, min_altitude, total_climb, total_decline) =
       (SELECT count(1), avg(speed), max(speed), avg(altitude), max(altitude), min(altitude),
               sum(max(rise, 0)), sum(max(-rise, 0)) FROM points)
     WHERE id = ?1`,
    [track.id, track.metres, track.seconds + Math.round((Date.now() - track.since) / 1000)],
  )

/** Ends the collecting; what the last position brought is written by then. */
async function halt(id: string) {
  await writing
  if (recording?.id !== id) return
  await addUp(recording)
  recording = undefined
}

interface Stop {
  traceId: string
  name: string
  start_addr: string
  end_addr: string
  public_flag: string
  describe: string
}
const sub: Commands = {
  async '1'({ traceId }: Stop) {
    if (recording?.id !== traceId) await start(traceId)
    return 'ok'
  },
  async '2'({ traceId }: Stop) {
    await halt(traceId)
    await qavdb.run(`UPDATE BAS_C_MAP_PLACEMARK SET status = '2' WHERE id = ?`, [traceId])
    return 'ok'
  },
  async '0'({ traceId, name, start_addr, end_addr, public_flag, describe }: Stop) {
    await halt(traceId)
    await qavdb.run(
      `UPDATE BAS_C_MAP_PLACEMARK SET status = '0', end_time = ?, name = ?, start_addr = ?, end_addr = ?,
       public_flag = ?, describe = ? WHERE id = ?`,
      [getNowFormatDate(), name, start_addr, end_addr, public_flag, describe, traceId],
    )
    return 'ok'
  },
  '9'(): TrackState {
    const accuracy = fix?.accuracy ?? 0
    return {
      gpsjd: String(fix?.longitude ?? ''),
      gpswd: String(fix?.latitude ?? ''),
      ...(fix ? otherDatums(fix) : { googlejd: '', googlewd: '', baidujd: '', baiduwd: '' }),
      speed: fix?.speed ?? '',
      altitude: fix?.altitude ?? '',
      distance_all: recording ? Math.round(recording.metres) : '',
      signal: fix ? 5 - [10, 20, 35, 60].filter(limit => accuracy > limit).length : 0,
      direction: heading ?? fix?.heading ?? 0,
    }
  },
  '10': () => addEventListener('deviceorientationabsolute', turned),
  '11': () => removeEventListener('deviceorientationabsolute', turned),
  '12': () => ({ direction: heading ?? fix?.heading ?? '' }),
}

export const commands: Commands = {
  async '18'(command: string, about: Stop) {
    if (!watching) {
      watch()
      // the page has been loaded anew while a track was recording
      if (command === '9') await goOn().catch(() => {})
    }
    return sub[command](about)
  },
}
