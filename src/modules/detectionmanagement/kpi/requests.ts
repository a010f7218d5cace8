import type { DictItem } from '@/core/helpers'
import { http, ok, type Params } from '@/core/http'
import { asList } from '@/core/locals'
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
/** An item as a finished task lists it: without a tree, and known by its code. */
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
  /** Of the KPI. */
  name?: string
  code?: string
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

/** What a request of the inspections answers; nothing when it refuses. */
export async function xunjian<T>(name: string, params?: Params) {
  const answer = await http<T | undefined>({ method: 'post', url: `/xunjian/${name}`, params })
  return ok(answer, '1') ? answer.t : undefined
}
export const findItemTree = (kpiCode?: string) => xunjian<KpiTree>('findOlvuXjKpiItemList', { kpiCode, levlStr: '0' })
export const findListByDictType = async (type: string) =>
  asList(await xunjian<DictItem[]>('findListByDictType', { type }))
export const KpiStatData = async (recordId: string) =>
  asList(await xunjian<StoredValue[]>('findXjKpiStatList', { recordId }))

const pageSize = 15
/** One page of a KPI's records of the month "yyyy-MM". */
export async function findRecords(code: string, month: string, currentPage: number) {
  const params = { code, signDateStr: month, currentPage }
  const answer = await http<RecordPage | undefined>({ method: 'post', url: '/xunjian/findXjKpiRecordList', params })
  const rows = ok(answer, '1') ? asList(answer.t?.yList) : []
  return { answer, rows, more: rows.length >= pageSize && currentPage * pageSize < Number(answer.t?.count) }
}
