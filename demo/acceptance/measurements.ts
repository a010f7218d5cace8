import { getNowFormatDate } from '../../src/core/dates'
import { isOfKind, type KindRow } from '@/domain/measure/measurementKinds'
import { type Call, type Handler, no, page, yes } from '../answers'
import { decoded, lacking } from '../detection/saves'
import { part, type World } from '../world'
import { spanOf } from './newLine'

// The server's store of acceptance measurements. The file of a kind answers its list, its save and its upload with it.

export type Stored = Record<string, any> & { id: string; lineId: string; towerId: string; inspectionDate: string }
export interface Measured {
  /** The code of its kind in a defect; "F" is a foundation. */
  guage: string
  record: Stored
  failed: boolean
  /** Who measured. */
  userId: string
  /** The defect that it has raised, or checks again. */
  defectId?: string
}

/** Where a defect has its measurements, and what they are called there, by its code: `{ 8: ['boltRateList', '螺栓紧固率'] }`. */
export const inDefects: Record<string, [list: string, name: string]> = {}

const seeders: ((world: World) => Measured[])[] = []
/** Lets a kind put the records of the first day into every world. */
export const seedMeasurements = (make: (typeof seeders)[number]) => void seeders.push(make)
export const measurements = part(world => seeders.flatMap(make => make(world)))
/** Those of one kind, oldest first. */
export const measured = (world: World, guage: string) =>
  measurements(world)
    .filter(measurement => measurement.guage === guage)
    .sort((a, b) => a.record.inspectionDate.localeCompare(b.record.inspectionDate))

/** One of a kind, for samples. */
export const exampleOf = (world: World, kind: KindRow) =>
  measured(world, kind.guage).find(({ record }) => isOfKind(kind, record))!.record

const listeners: ((world: World, one: Measured) => void)[] = []
/** Told of each save and upload: `raised.ts` raises a defect for what has failed and has no `defectId` yet. */
export const whenMeasured = (tell: (typeof listeners)[number]) => void listeners.push(tell)
/** A defect's measurements as its detail brings them: each names the defect, and its place by ids alone. */
export const measuredFor = (world: World, guage: string, defectId: string) =>
  measured(world, guage)
    .filter(one => one.defectId === defectId)
    .map(({ record: { lineName: _line, towerNo: _tower, startTowerNo: _start, endTowerNo: _end, ...record } }) => ({
      ...record,
      dangerId: defectId,
    }))

export const hoursAgo = (hours: number) => getNowFormatDate(Date.now() - hours * 3_600_000)

/** A record with the names of its place and of who measured; `towerId` may be a span's. */
export function named(
  world: World,
  guage: string,
  given: Record<string, any>,
  failed: boolean,
  userId: string,
): Measured {
  const span = spanOf(world, given.towerId)
  const tower = world.tower(span?.startTower ?? given.towerId)!
  const place = span ? { startTowerNo: span.startTowerNo, endTowerNo: span.endTowerNo } : { towerNo: tower.towerNo }
  const examiner = { examiner: userId, examinerName: world.person(userId)?.empName }
  const record = {
    ...given,
    lineId: tower.lineId,
    lineName: tower.lineName,
    ...place,
    ...examiner,
  } as unknown as Stored
  return { guage, record, failed, userId, defectId: given.dangerId || undefined }
}
export const isPlace = (world: World, id: string) => !!(world.tower(id) ?? spanOf(world, id))

/** Adds a measurement, or puts it in the place of an earlier state of itself. */
export function keep(world: World, one: Measured, earlier?: Measured) {
  if (earlier) Object.assign(earlier, one, { defectId: earlier.defectId ?? one.defectId })
  else measurements(world).push(one)
  for (const tell of listeners) tell(world, earlier ?? one)
}

/** The list of a kind, newest first or by line and tower; `fits` is for kinds that share one. */
export const listOf =
  (guage: string, fits?: (record: Stored, params: Record<string, string>) => boolean): Handler =>
  (params, world) => {
    const rows = measured(world, guage)
      .map(one => one.record)
      .filter(record => fits?.(record, params) ?? true)
      .reverse()
    if (params.sortType === '1') rows.sort((a, b) => a.towerId.localeCompare(b.towerId))
    return { t: page(rows, params.pageNo, params.pageSize).t }
  }

interface Save {
  guage: string
  /** The members it refuses to go without, with blanks between them. */
  required: string
  /** The member that carries the time. */
  time: string
  failed(sent: Record<string, string>): boolean
}
/** The save of a kind whose records are known by `id`. */
export const saveOf =
  ({ guage, required, time, failed }: Save): Handler =>
  (params, world, { user }) => {
    const sent = decoded(params, 'remarks')
    const refusal = lacking(sent, `${required} ${time}`)
    if (refusal) return refusal
    const earlier = measured(world, guage).find(one => one.record.id === sent.id)
    if ((sent.id && !earlier) || !isPlace(world, sent.towerId)) return no('保存失败，记录或杆塔不存在')
    const record = { ...sent, id: sent.id || world.newId(), inspectionDate: sent[time] }
    keep(world, named(world, guage, record, failed(sent), sent.examiner || earlier?.userId || user!.id), earlier)
    return yes(undefined, '1')
  }

/** A batch from a phone is taken whole or not at all; `read` makes each measurement, or `false` of a faulty one. */
export const uploadOf =
  (read: (json: Call['json'], world: World, userId: string) => (Measured | false)[] | undefined): Handler =>
  (_, world, { json, user }) => {
    const batch = json && read(json, world, user!.id)
    if (!batch?.length || batch.includes(false)) return { res: '0' }
    for (const one of batch) keep(world, one as Measured)
    return { res: '1' }
  }
