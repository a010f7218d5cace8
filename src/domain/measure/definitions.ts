import { asList } from '@/core/locals'
import { gotoNamed } from '@/core/screens'
import type { TowerNames } from '@/domain/towers/records'
import { counted, serverPage } from '@/kit/list'
import type { Kind, TiedRecord } from './definition'
import { bolts } from './kinds/bolts'
import { conductorClamp, conductorSleeve, groundClamp, groundSleeve } from './kinds/clamps'
import { crossSpan } from './kinds/crossSpan'
import { earthing } from './kinds/earthing'
import { foundation } from './kinds/foundation'
import { isolatedSpan } from './kinds/isolatedSpan'
import { rangefinder } from './kinds/rangefinder'
import { slant } from './kinds/slant'
import { spanEnd } from './kinds/spanEnd'
import { subSpans } from './kinds/subSpans'
import { theodolite } from './kinds/theodolite'
import type { Measurement } from './measurement'
import { isOfKind, type KindName, kindNames } from './measurementKinds'

const definitions = {
  theodolite,
  rangefinder,
  conductorClamp,
  conductorSleeve,
  groundClamp,
  groundSleeve,
  earthing,
  slant,
  spanEnd,
  crossSpan,
  subSpans,
  bolts,
  isolatedSpan,
  foundation,
} satisfies Record<KindName, { name: KindName }>
/** What a screen knows that is the same for all kinds: the members of their records are known to each kind alone. */
export const definitionOf = (name: KindName) => definitions[name] as unknown as Kind<Measurement>
export const allKinds = kindNames.map(definitionOf)

/** The server's records of a kind, the latest measurement first. */
export function latestOf<R extends Measurement, Item>(
  { store, tied, asks }: Kind<R, Item>,
  { pageNo = 1, quiet = false } = {},
) {
  return serverPage<Item>(pageNo, {
    method: 'post',
    url: `/${store}/list`,
    params: { ...tied, ...asks, sortType: '0' },
    success: null,
    // an answer without a list must not pass for "no records"
    mustList: true,
    paging: counted(200),
    quiet,
  })
}

/** How many measurements wait on the phone, by the screen that the menu opens for them. */
export async function measurementsWaiting() {
  const kinds = allKinds.filter(({ menu }) => menu)
  const counts = kinds.map(async ({ formFirst, phoneAdd, phoneList, offline, tied }) => [
    formFirst ? phoneAdd : phoneList,
    await offline!.kept.count(tied),
  ])
  return Object.fromEntries(await Promise.all(counts)) as Record<string, number>
}

// ---- from a defect ----------------------------------------------------------------------------------------------

/**
 * The kind of a stored measurement, by the code of its store. Of several that fit, the later one is meant: each 孤立档
 * would also pass for a 档端法, and a crossing that was measured in both ways counts as measured by rangefinder.
 */
export const kindOf = (record: TiedRecord, guage?: string | number) =>
  allKinds.findLast(kind => kind.guage === String(guage) && isOfKind(kind, record))

/** The measurements of a defect, of each store in the order in which they were taken. */
export function measurementsIn(defect: object) {
  const stores = new Map(allKinds.map(({ guage, records }) => [guage, records]))
  return [...stores].flatMap(([guage, records]) =>
    asList(Reflect.get(defect, records) as TiedRecord[]).map((item, at) => ({ guage, item, at })),
  )
}
/** Shows a measurement behind a defect. */
export function showMeasurement(item: TiedRecord, guage?: string | number) {
  const kind = kindOf(item, guage)
  if (kind) gotoNamed(kind.defectPage ?? kind.edit, { item, ...(!kind.defectPage && { type: '3' }) })
}

type MeasuredDefect = { id?: string; guage?: string | number }
/** The measurement that a defect's re-check starts from. A defect of a foundation, or found without one, has none. */
export function lastMeasurement(defect: MeasuredDefect) {
  const kind = allKinds.find(({ guage, defectPage }) => guage === String(defect.guage) && !defectPage)
  return kind && asList(Reflect.get(defect, kind.records) as TiedRecord[]).at(-1)
}
export function measureAgain(defect: MeasuredDefect & TowerNames, tzType?: string) {
  const last = lastMeasurement(defect)
  const kind = last && kindOf(last, defect.guage)
  if (!kind) return
  // without the defect's id the re-check would be an ordinary record, and raise a second defect
  const item = { ...last, dangerId: last.dangerId || defect.id }
  const { lineName, towerNo } = defect
  // by its tower the home tells one begun re-check from the other
  gotoNamed(kind.edit, { item, type: '4', ...(tzType && { tzType }), at: { lineName, towerNo } })
}
