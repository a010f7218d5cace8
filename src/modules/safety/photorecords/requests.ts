import { context } from '@/core/context'
import { http, ok, type Params } from '@/core/http'
import { asList } from '@/core/locals'
import type { Position } from '@/core/position'

/** One of the things to be photographed, in the order of `fileType`, which counts from 1. */
export interface PhotoItem {
  fileType: number | string
  name: string
}
/** A supervision record without a checklist: a text, and photos in a fixed order. */
export interface PhotoRecord {
  id: string
  /** "1" a patrol, "2" maintenance. */
  type: string
  remark: string
  /** See `recordStatus`. */
  status: string
}
export interface RecordPhoto {
  /** The `fileType` of what it shows. */
  type: string | number
  filePath: string
}

const post = <T>(name: string, params: Params) => http<T>({ method: 'post', url: `/security/${name}`, params })

export async function getItems(jobType: string) {
  const answer = await post<PhotoItem[]>('findListByjobType', { jobType })
  return ok(answer, '1') ? asList(answer.t) : []
}
export const photosRequest = ({ id, type, remark }: Omit<PhotoRecord, 'status'>) => ({
  method: 'post' as const,
  url: '/security/findListForRecordUpdate',
  params: { id, type, remark },
})
export async function getPhotos(record: Omit<PhotoRecord, 'status'>) {
  const answer = await http<Record<string, RecordPhoto[]>>(photosRequest(record))
  return ok(answer, '1') ? Object.values(answer.t ?? {}).flatMap(asList) : []
}
export function savePhotoRecord(record: Partial<PhotoRecord>, at: Position) {
  const { office, id: userId } = context.user
  return post<string>('addOlvuJobRecord', {
    groupid: office?.id,
    userId,
    ...record,
    jdGps: at.lontitude,
    wdGps: at.latitude,
    jdBaidu: at.baidujd,
    wdBaidu: at.baiduwd,
    jdGb: at.googlejd,
    wdGb: at.googlewd,
  })
}
