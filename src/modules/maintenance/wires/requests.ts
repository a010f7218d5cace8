import { context } from '@/core/context'
import type { DictItem } from '@/core/dicts'
import { http, type Params } from '@/core/http'
import { type Time, timeText } from '../sheet'

/** "3" a grounding wire, "4" a smart security line. */
export type GpsType = '3' | '4'
/** The `mountStatus` of a wire that is ready to be mounted, and of one that is ready to be removed. */
export const mount = '2'
export const removal = '3'
/** A wire that is mounted on towers for a task sheet, and removed when the work is done. */
export interface Wire {
  id?: string
  rwdId?: string
  gpsType?: string
  /** "1" cannot be mounted, else `mount` or `removal`; none while no device is chosen. */
  mountStatus?: string
  /** 1: the mount time is taken from the mount's photo; 2: the removal time from the removal's. */
  opType?: number
  /** The device's own kind; "1" and "2" send no packets. */
  actualGpsType?: string
  /** The device's code. */
  groundwireNo?: string
  /** The ids of its towers, joined by commas. */
  groundwireLocation?: string
  /** The same ids. */
  towerId?: string
  /** The names of its towers, joined by commas. */
  groundwireLocationName?: string
  lineId?: string
  lineName?: string
  /** The lines of the sheet, joined by commas. */
  rwdLineIds?: string
  rwdLineNames?: string
  jdxRecId?: string
  phase?: string
  phaseName?: string

  // the mount: who did it, how and when it was reported, its photo, its signature, its time
  installPerson?: string
  installContent?: string
  azDate?: Time
  picPath?: string
  azSign?: string
  insrallDate?: Time

  // the removal: the same
  demolitionPerson?: string
  demolitionContent?: string
  ccDate?: Time
  downPicPath?: string
  ccSign?: string
  demolitionDate?: Time
}
export interface Device {
  jdxCode: string
  towerId?: string
  towerName?: string
  lineId?: string
  gpsType?: string
}
/** A mount of a device and its removal, as the device has reported them. */
export interface Cycle {
  mountTime?: Time
  disMountTime?: Time
}
export interface WireForm {
  workTaskListGroundwire?: Wire
  phaseList?: DictItem[]
  /** The user's stored signature. */
  signPath?: string
  jdxList?: Device[]
  newestPacketHisList?: Cycle[]
}
/** What the form is opened with. */
export interface WireItem {
  /** None for a new record. */
  id?: string
  /** Its device: by that the home tells those that are not submitted apart. */
  name?: string
  rwdId: string
  gpsType: GpsType
  /** "0" is read-only. */
  isReadOnly?: string
  /** "2": the message that leads here has been dealt with. */
  receiveStatus?: string
}

export const isSecurityLine = ({ gpsType }: Pick<Wire, 'gpsType'>) => String(gpsType) === '4'
export const sendsPackets = ({ actualGpsType }: Wire) => !['1', '2'].includes(String(actualGpsType))
/** A picture's path as a wire keeps it, and the address of such a path. */
export const wirePath = (path: string) => `/${context.serverName}${path}`
export const wirePicture = (path = '') => (path && !isDrawing(path) ? new URL(context.serverUrl).origin + path : path)
/** A signature that has not gone up yet. */
export const isDrawing = (sign = '') => sign.startsWith('data:')

const post = <T>(name: string, params: Params, { quiet = false } = {}) =>
  http<T>({ method: 'post', url: `/jxWorkTask/${name}`, params, timeout: 15_000, quiet })
const part = (wire: Wire, ...keys: (keyof Wire)[]): Params => Object.fromEntries(keys.map(key => [key, wire[key]]))
const place = ['groundwireNo', 'groundwireLocation', 'groundwireLocationName', 'lineId', 'lineName', 'towerId'] as const
const opened = ({ id, rwdId, gpsType }: WireItem) => ({ userId: context.user.id, id, rwdId, gpsType })

export const workJdxForm = (item: WireItem) => post<WireForm>('workJdxForm', opened(item))
export const findNewestPacketHisList = (jdxCode: string) => post<Cycle[]>('findNewestPacketHisList', { jdxCode })

/** All that a device is looked up by. */
export const deviceOf = (wire: Wire) => part(wire, ...place, 'rwdLineIds', 'rwdLineNames') as Wire
/** The record of that device on those towers: the one that is mounted now, else a new one. */
export const getWorkJdxByTowerJdxRwd = (item: WireItem, wire: Wire) =>
  post<Wire>('getWorkJdxByTowerJdxRwd', { ...opened(item), ...deviceOf(wire) }, { quiet: true })

/** Stands in for the packet that a device has not sent: 1 mounted, 0 removed. */
export const simulateSendGpsPacket = (json: { jdxCode?: string; mountStatus: 0 | 1 }) =>
  http<Wire>({ method: 'post', url: '/jxWorkTask/simulateSendGpsPacket', json, quiet: true })

/** What a save sends. The time, photo and report are only those of the mount or the removal that is being filled. */
export function saveFields(wire: Wire): Params {
  const isMount = wire.mountStatus === mount
  const report = isMount
    ? { azDate: timeText(wire.azDate), ...part(wire, 'picPath', 'installContent') }
    : { ccDate: timeText(wire.ccDate), ...part(wire, 'downPicPath', 'demolitionContent') }
  return {
    userId: context.user.id,
    ...part(wire, 'id', 'rwdId', 'jdxRecId', 'gpsType', 'mountStatus', 'opType', ...place, 'phase'),
    ...part(wire, 'installPerson', 'demolitionPerson', 'azSign', 'ccSign'),
    ...(isMount ? { insrallDate: timeText(wire.insrallDate) } : { demolitionDate: timeText(wire.demolitionDate) }),
    ...(!isSecurityLine(wire) && report),
  }
}
export const workJdxSave = (fields: Params) => post<Wire>('workJdxSave', fields)
