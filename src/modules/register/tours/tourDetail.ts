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
/** Beside the base address of its files it has lists whose names are not known: their entries say what they are. */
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

/** The records with that member, at whatever depth. */
function having<T>(member: keyof T & string, value: unknown): T[] {
  if (typeof value !== 'object' || !value) return []
  if (Reflect.get(value, member)) return [value as T]
  return Object.values(value).flatMap(one => having<T>(member, one))
}
export const visitsIn = (detail?: TourDetail) =>
  Object.values(detail ?? {}).flatMap(one => having<ControlRecord>('dealTime', one))
export const filesIn = (record: object) => Object.values(record).flatMap(one => having<TourFile>('filePath', one))
