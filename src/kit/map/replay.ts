import { onScopeDispose } from 'vue'
import { useShown } from '@/core/screens'
import type { FieldMap, Mark, Picture, Point } from './map'

/** The direction of a leg, in degrees clockwise from east: a picture that faces east is turned by as many. */
export const Angle = (x1: number, y1: number, x2: number, y2: number) => (Math.atan2(y1 - y2, x2 - x1) * 180) / Math.PI

/**
 * The points over which the car moves along a leg, both ends among them: 25 for each second in which it moves. A leg
 * takes `speed` seconds, and in the last half second the car waits at its end.
 */
export function interpolation(from: Point, to: Point, speed = 1): Point[] {
  const steps = Math.abs(speed - 0.5) * 25
  const points: Point[] = []
  for (let i = 0; i <= steps; i++) {
    const share = i / steps || 0
    points.push([from[0] + (to[0] - from[0]) * share, from[1] + (to[1] - from[1]) * share])
  }
  return [...points, to]
}

/** Milliseconds between two steps of the car. */
const stepTime = 40
const blinkTime = 600
/**
 * What a replay shows so many milliseconds after its start: the path blinks; each second (at speed 1) the car sets out
 * on the next leg, and waits at its end for the one after.
 */
export function replayAt(path: readonly Point[], ms: number, speed = 1) {
  const bright = ms >= blinkTime && ms % blinkTime < blinkTime / 2
  const legTime = speed * 1000
  const legsBegun = Math.floor((ms - stepTime) / legTime)
  const leg = Math.min(legsBegun - 1, path.length - 2)
  if (leg < 0) return { bright }
  const [from, to] = [path[leg], path[leg + 1]]
  const points = interpolation(from, to, speed)
  // after its last leg the car stays at the end
  const isAtEnd = legsBegun > path.length - 1
  const steps = isAtEnd ? points.length : Math.floor(((ms - stepTime) % legTime) / stepTime) + 1
  return {
    bright,
    car: { at: points[Math.min(steps, points.length - 1)], turn: Math.ceil(Angle(...from, ...to)) },
  }
}

export interface Track {
  path: readonly Point[]
  /** Faces east. */
  car: Picture
  color?: string
  /** The seconds that each leg takes. */
  speed?: number
  /** What stands along the path, fixes for instance. */
  stops?: readonly Mark[]
}
/** Replays tracks on a map, one at a time; a replay rests while its screen is covered and ends with it. */
export function trackReplay(map: FieldMap) {
  const layer = map.layer('track')
  layer.tappable = false
  const shown = useShown()
  let clock: ReturnType<typeof setInterval> | undefined
  onScopeDispose(() => clearInterval(clock))

  return function movementInit({ path, car, color = 'green', speed, stops = [] }: Track) {
    clearInterval(clock)
    layer.clear()
    layer.put([{ id: 'path', path, color, width: 5, dash: [16, 8, 3, 8, 3, 8] }, ...stops])
    // with room for the labels of the outermost stops
    map.fit(path, 50)
    let ms = 0
    let last = replayAt(path, ms, speed)
    clock = setInterval(() => {
      if (!shown.value) return
      ms += stepTime
      const now = replayAt(path, ms, speed)
      if (now.bright !== last.bright) layer.change('path', { color: now.bright ? 'cyan' : color })
      if (now.car && String(now.car.at) !== String(last.car?.at)) {
        layer.put([{ id: 'car', picture: car, front: true, ...now.car }])
      }
      last = now
    }, stepTime)
  }
}
