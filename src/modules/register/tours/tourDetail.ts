import { http, type Request } from '@/core/http'

/** One visit of a hazard. */
export interface ControlRecord {
  id: string
  hazardRecordId: string
  dealUser: string
  dealUserName?: string
  dealTime: string
  isEliminate: string
  actualTaken: string
  dealDescribe: string
  legacy: string
}
export interface TourFile {
  /** Below `currentUrl`, perhaps with a backslash. */
  filePath: string
  fileName?: string
}
/**
 * Beside the base address of the files the answer has lists under names that nobody knows. An entry with a `dealTime`
 * is a visit, one with a `filePath` is a file.
 */
export interface TourDetail {
  currentUrl?: string
}

export const tourDetail = (hazardRecordId: string): Request => ({
  method: 'get',
  url: '/bemrDangerRecord/findHazardTourDetail',
  params: { hazardRecordId },
})
export const findHazardTourDetail = async (hazardRecordId: string) =>
  (await http<TourDetail>(tourDetail(hazardRecordId))).t

/** The records with that member in `value`, at whatever depth. */
function recordsWith<T>(member: keyof T & string, value: unknown): T[] {
  if (typeof value !== 'object' || !value) return []
  if (Reflect.get(value, member)) return [value as T]
  return Object.values(value).flatMap(part => recordsWith<T>(member, part))
}
/** The latest first. */
export const visitsIn = (detail: TourDetail = {}) =>
  recordsWith<ControlRecord>('dealTime', Object.values(detail)).sort((one, other) =>
    String(other.dealTime).localeCompare(String(one.dealTime)),
  )
export const filesIn = (record: object) => recordsWith<TourFile>('filePath', Object.values(record))
