import type { DictItem } from '@/core/dicts'
import { http, type Params } from '@/core/http'
import { asList } from '@/core/locals'
import { asTower, newLines, towersOfLine } from '@/domain/local/towers'
import { nearTowers, newTowersNear } from '@/domain/towers/nearChoice'
import { dictionaries } from '@/kit/form'
import { orNothing, orOnPhone, unrefused } from '@/kit/load'
import type { Measurement } from './measurement'
import { type Line, refuse, type Source, type Span, type SubSpan, type Tower } from './places'

// The choices of the online forms, and what else they ask the server for.

const ask = async <T>(url: string, params?: Params) => (await http<T | undefined>({ method: 'get', url, params })).t
const rows = async <T>(url: string, params?: Params) => asList(await ask<T[]>(url, params))

/** With the sizes, across the flats, that fittings of conductor and ground wire may have after crimping. */
export interface ServerSpan extends Span {
  wireTubeValue?: string
  groundTubeValue?: string
}

/** None of these answers has a status. */
export const server = {
  dict: dictionaries(dictType => ask<DictItem[]>('/olvuLineResistance/getDictByType', { dictType }), 'newLine'),
  async lines(voltageGrade?: string) {
    type NewLine = { xlid: string; lineName?: string }
    const toBeAccepted = '3'
    const params = { status: toBeAccepted, voltageGrade }
    async function found() {
      const lines = await rows<NewLine>('/olvuLineResistance/chooseLineNew', params)
      return lines.map(({ xlid, lineName }): Line => ({ lineId: xlid, lineName }))
    }
    return orOnPhone(found, () => newLines(voltageGrade))
  },
  towers: lineId =>
    orOnPhone(
      () => rows<Tower>('/olvuLineResistance/chooseTowerNew', { lineId }),
      async () => (await towersOfLine(lineId)).map(asTower),
    ),
  spanLines: () => rows<Line>('/olvuTimeSpan/chooseLine'),
  spans: lineId => rows<ServerSpan>('/olvuTimeSpan/chooseTower', { lineId }),
  subSpans: id => rows<SubSpan>('/olvuTimeSpan/getTimeSpanRecord', { id }),
} satisfies Source<Tower, ServerSpan>

/** The span of a record, which has its id in `towerId`. */
export const spanOf = async ({ lineId = '', towerId }: Measurement) =>
  (await server.spans(lineId)).find(({ id }) => id === towerId)
/** The span that begins at a tower; where there are several, the last. */
export const spanFrom = async (lineId = '', towerId?: string) =>
  (await server.spans(lineId)).findLast(span => String(span.startTower) === towerId)

/** The voltage of a line, for a task's tower or a stored record that does not name it. */
export const gradeOfLine = async (lineId?: string) =>
  (await server.spanLines()).find(line => line.lineId === lineId)?.voltageGrade
/** The dictionary's entry for a grade. Some lines and towers have its code, others its label. */
export async function gradeEntry(grade?: string) {
  const grades = grade ? await server.dict('VOLTAGE_GRADE')() : []
  return grades?.find(({ value, label }) => [String(value), label].includes(String(grade)))
}

/** The grade of a task's line, which the task's tower may not name. */
export async function gradeOfTask({ voltageGrade, lineId }: Measurement) {
  const entry = await gradeEntry(voltageGrade || (await gradeOfLine(lineId)))
  if (entry) return entry
  // `gradeOfLine` knows the lines with spacer rods only. For any other, all grades are asked for their lines
  const grades = (await server.dict('VOLTAGE_GRADE')()) ?? []
  const lines = await Promise.all(grades.map(({ value }) => server.lines(String(value))))
  return grades.find((_, at) => lines[at].some(line => line.lineId === lineId))
}

/** Lengths are metres. */
export interface TowerData {
  /** The code of its structure. */
  towerProp?: string
  pylonHeight?: string
  spanLength?: string
  nominalHeight?: string
}
/** What the ledger has on a tower: nothing, for some. Two families of requests read it. */
export async function getTowerData(
  id?: string,
  family: 'olvuTowerSlant' | 'appTowerModify' = 'olvuTowerSlant',
): Promise<TowerData> {
  const url = `/${family}/getTowerData`
  return (await unrefused<{ bCTower?: TowerData }>({ method: 'post', url, params: { id } }))?.bCTower ?? {}
}

/** Lets the user choose among the towers of new lines around him. */
export const pickNearTower = () => nearTowers({ ask: newTowersNear, none: () => refuse('附近没有杆塔！') }).choose()

/**
 * Adds the names of line and tower to a record that has only their ids, as the measurements of a defect may. `placeOf`
 * is for records whose place is a span.
 */
export async function addNames<R extends Measurement>(
  record: R,
  placeOf: (record: R) => Promise<Partial<R> | undefined> = towerOf,
) {
  const { lineId, lineName, towerNo } = record
  if (!lineId || (lineName && towerNo)) return
  const [lines, place] = await Promise.all([
    lineName ? undefined : orNothing(server.lines()),
    towerNo ? undefined : orNothing(placeOf(record)),
  ])
  Object.assign(record, lines && { lineName: lines.find(line => line.lineId === lineId)?.lineName }, place)
}
async function towerOf<R extends Measurement>({ lineId = '', towerId }: R) {
  const tower = (await server.towers(lineId)).find(({ id }) => id === towerId)
  return { towerNo: tower?.towerNo } as Partial<R>
}
