import type { DictItem } from '@/core/dicts'
import { http, ok, type Params, RequestFailed, withoutTelling } from '@/core/http'
import { refusalText } from '@/core/refusals'
import { asList } from '@/core/locals'
import { type Page, type Refusal, type Rows, rowsWith } from '@/kit/list'
import { dictionaries } from '@/kit/form'
import { orLastFound, orNothing } from '@/kit/load'
import type { ItemDetails, ItemLabel, RecordFacts } from './assumed'

/** What an inspection is about. The server says which items it has. */
export interface Kpi {
  id: string
  name: string
  /** With 2 a record covers several towers. */
  kpiType?: string | number
}
export interface KpiItem extends ItemLabel {
  id: string
  /** Its value is chosen from this dictionary; without one it is typed. */
  dictType?: string | null
  /** With a list, even an empty one, it is a group and has no value. */
  yXjKpiItems?: KpiItem[] | null
}
export interface KpiTree {
  olvuXjKpi: Kpi
  olvuXjKpiItems?: KpiItem[]
}
/** An item of a finished task. It belongs to no tree, and is known by its code. */
export interface TaskItem extends ItemLabel, ItemDetails {
  itemCode: string
}
export interface KpiRecord extends RecordFacts {
  id: string
  /** Paths on the static server. */
  signPic?: string
  signAudio?: string
}
export interface RecordPage {
  yList?: KpiRecord[]
  /** Name and code of the KPI. */
  name?: string
  code?: string
  /** How many records the KPI has in the month that was asked for. */
  count?: number
}
interface StoredValue {
  itemId: string
  itemCode: string
  itemValue: string
}
export interface Formula {
  itemId: string
  formulaCal: string
}

/** Sends a request for inspections and returns its `t`; nothing when the server refuses. */
export async function xunjian<T>(name: string, params?: Params) {
  const answer = await http<T | undefined>({ method: 'post', url: `/xunjian/${name}`, params })
  return ok(answer, '1') ? answer.t : undefined
}
/** The dictionaries of the conclusion and of these items. */
const dictTypesOf = (items?: KpiItem[] | null): string[] => [
  'KPI_STATIS',
  ...asList<KpiItem>(items).flatMap(({ dictType, yXjKpiItems }) => [dictType || [], dictTypesOf(yXjKpiItems)].flat()),
]
export const findItemTree = (kpiCode?: string) =>
  orLastFound(`kpiItems_${kpiCode}`, async () => {
    const name = 'findOlvuXjKpiItemList'
    const tree = await xunjian<KpiTree>(name, { kpiCode, levlStr: '0' })
    // so the screen says that it has failed, and not that there is nothing
    if (!tree) throw new RequestFailed(name, 200)
    // the signal may be gone by the time the user chooses
    const ahead = new Set(dictTypesOf(tree.olvuXjKpiItems))
    void withoutTelling(() => Promise.all([...ahead].map(type => orNothing(findListByDictType(type)))), {
      failures: [],
      inBackground: true,
    })
    return tree
  })
export const findListByDictType = (type: string) =>
  orLastFound(`kpiDict_${type}`, () => xunjian<DictItem[]>('findListByDictType', { type }).then(asList))
export const kpiDict = dictionaries(findListByDictType)
/** The values of a record; nothing when the server refuses them. */
export async function kpiStatData(recordId: string) {
  const answer = await http<StoredValue[] | undefined>({
    method: 'post',
    url: '/xunjian/findXjKpiStatList',
    params: { recordId },
  })
  return ok(answer, '1') ? asList(answer.t) : undefined
}

const pageSize = 15
/** One page of a KPI's records of the month "yyyy-MM". `tellKpi` is given the answer, which also names the KPI. */
export async function findRecords(
  code: string,
  month: string,
  currentPage: number,
  tellKpi = (_: RecordPage) => {},
): Promise<Page<KpiRecord> | Refusal> {
  const params = { code, signDateStr: month, currentPage }
  const answer = await http<RecordPage | undefined>({ method: 'post', url: '/xunjian/findXjKpiRecordList', params })
  tellKpi(answer.t ?? {})
  if (!ok(answer, '1')) return { refused: refusalText(answer) }
  const rows = asList(answer.t?.yList)
  return { rows, more: rows.length >= pageSize && currentPage * pageSize < Number(answer.t?.count) }
}
interface WithPhoto {
  signPic?: string
}
/** The records of a list that name this photo, with a path before its name or without. */
export function naming(list: Rows<WithPhoto>, signPic: string): Rows<WithPhoto> {
  if ('refused' in list) return list
  const rows = list.rows.map(row => (row.signPic?.endsWith(signPic) ? { ...row, signPic } : row))
  return rowsWith({ rows }, { signPic })
}
