import type { KindCode } from '@/domain/detection/kinds'
import { formatDay } from '../../src/core/dates'
import { pictureTypes } from '../session/uploads'
import { dict, extendWorld, part, type World } from '../world'

/** The standard kinds add theirs. */
export const kindNames: Record<string, string> = {
  GPJDDZCL: '接地电阻测量',
  JKJC: '交跨检测',
  HWJC: '红外测温',
  XGJC: 'X光检测',
}
extendWorld(({ dictionaries }) => {
  dictionaries.JCGL_PERIOD = dict(...Object.entries(kindNames).map(entry => entry.join(':')))
})
// a detection's photo is answered with its address
pictureTypes.common = (path, _, __, { origin }) => `${origin}/static${path}`

/** One detection of any kind: what the problem library, the tasks and the statistics know of it, and its own record. */
export interface StoredDetection<R = object> {
  id: string
  code: KindCode
  towerId: string
  /** Who made it, and for which station. */
  userId: string
  officeId: string
  /** "yyyy-MM-dd" */
  day: string
  failed: boolean
  /** As the kind's own requests answer it. */
  record: R
}

const seeds: ((world: World) => StoredDetection[])[] = []
/** Lets a kind add the records of the first day. The problem library begins with those that failed. */
export const seedDetections = (seed: (world: World) => StoredDetection[]) => void seeds.push(seed)
export const firstDetections = (world: World) => seeds.flatMap(seed => seed(world))
/** The records of all kinds. */
export const detections = part(firstDetections)
/** Those of one kind, the latest first. */
export const detectionsOf = <R>(world: World, code: KindCode) =>
  detections(world)
    .filter(detection => detection.code === code)
    .sort((a, b) => b.day.localeCompare(a.day)) as StoredDetection<R>[]

type Listener = (world: World, detection: StoredDetection) => void
const listeners: Record<'saved' | 'deleted', Listener[]> = { saved: [], deleted: [] }
/** Told of each record that is saved: a task is done by it. */
export const onDetected = (listener: Listener) => void listeners.saved.push(listener)
/** Told of each record that is deleted: its task is open again. */
export const onDeleted = (listener: Listener) => void listeners.deleted.push(listener)

function take(world: World, id: string) {
  const at = detections(world).findIndex(detection => detection.id === id)
  return at >= 0 ? detections(world).splice(at, 1)[0] : undefined
}
/** Stores a record, in place of the one of the same id. */
export function keepDetection(world: World, kept: StoredDetection) {
  take(world, kept.id)
  detections(world).unshift(kept)
  for (const listener of listeners.saved) listener(world, kept)
}
/** False when there is none of that id. */
export function dropDetection(world: World, id: string) {
  const dropped = take(world, id)
  if (dropped) for (const listener of listeners.deleted) listener(world, dropped)
  return !!dropped
}

export const daysAgo = (days: number) => formatDay(new Date(Date.now() - days * 86_400_000))
export const inDays = (day: string, from?: string, to?: string) => (!from || day >= from) && (!to || day <= to)
