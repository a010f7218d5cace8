import { http, type Params } from '@/core/http'
import type { Sheet, Time } from '../sheet'
import type { AssumedRecordMembers } from './assumed'

export interface Member {
  personName: string
}
export interface RecordPhoto {
  id: string
  photoName?: string
  photoPath?: string
}
/** A control record of a task sheet: lightning protection, an accessory removed or installed, an X-ray scan. */
export interface ControlRecord extends AssumedRecordMembers {
  id?: string
  /** When the server has made an accessory or X-ray record. */
  createDate?: Time
  rwdId?: string
  rwd?: Pick<Sheet, 'id' | 'groupLeder'>
  /**
   * Whether the user leads the group, and so may fill and sign the record. Of a lightning protection record: whether he
   * may still change it.
   */
  editFlag?: boolean
  /** None on a sheet with a single task. */
  groupList?: Member[]
  /** The members' signatures on a lightning protection record. */
  groupSignList?: { name: string }[]
  /** The members' signatures on any other record. */
  operatorSignList?: { name: string }[]
  /** By the code of their group. */
  workAttachmentPhotos?: Record<string, RecordPhoto[] | undefined>

  workDate?: Time
  runRodNum?: string
  deviceType?: string
  deviceName?: string
  installLocation?: string
  installNum?: string
  installDate?: Time
  demolitionLocation?: string
  demolitionNum?: string
  demolitionDate?: Time
  checkDate?: Time
}
/** A record as its form holds it. Colleagues file photos too: the form keeps only what the user has changed. */
export interface EnteredRecord extends ControlRecord {
  /** The photos that he has added, by the code of their group. */
  addedPhotos?: Record<string, RecordPhoto[] | undefined>
  /** The photos that he has taken off, by their ids, or by the paths of those whose filing got no answer. */
  removedPhotos?: string[]
}
export interface RecordItem {
  /** None for a new record. */
  id?: string
  rwdId?: string
}

export const post = <T = ControlRecord>(name: string, params: Params) =>
  http<T>({ method: 'post', url: `/jxWorkTask/${name}`, params, timeout: 5000 })
export const postRecord = (url: string, json: object) =>
  http<Pick<ControlRecord, 'id'>>({ method: 'post', url, json, contentType: 'application/json', timeout: 5000 })
