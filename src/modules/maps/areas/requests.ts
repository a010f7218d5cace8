import { uriText } from '@/core/decodedTwice'
import { type Answer, http, type Params } from '@/core/http'
import { asList } from '@/core/locals'
import { counted, serverPage } from '@/kit/list'
import { unrefused } from '@/kit/load'

/** A kind of stretch that a team keeps under special control. */
export interface AreaType {
  area: string
  areaName: string
  icon?: string
  /** "3" a circle, "4" a shape that only the web console can draw; else the towers alone. */
  showType?: string
}
export interface Area {
  id: string
  towerName: string
  areaName: string
}
/** An indicator that an inspection of an area notes. */
export interface Kpi {
  id: string
  kpiCode: string
  kpiName: string
  kpiUnit?: string
  /** "1" a photo, "0" typed or chosen. */
  ispic: string
  /** The dictionary that its value is chosen from. */
  kpiDict?: string
}
export interface AreaBase {
  area: string
  areaName: string
  lineId: string
  lineName: string
  towerId: string
  towerName: string
  deptName: string
  kpis?: Kpi[]
}
export interface ListedRecord {
  id: string
  towerName: string
  userName: string
  deptName: string
  recordDate: string | number
}
export type Stat = Omit<Kpi, 'id'> & { kpiValue?: string }
export interface AreaRecord extends Omit<ListedRecord, 'id'> {
  lineName: string
  areaName: string
  alarm: string
  remarks?: string
  stats?: Stat[]
}

const post = <T>(name: string, params: Params) => http<T>({ method: 'post', url: `/bascTowerArea/${name}`, params })
const paged = <R>(name: string, pageNo: number, params: Params) =>
  serverPage<R>(pageNo, { method: 'post', url: `/bascTowerArea/${name}`, params, success: null, paging: counted(12) })

export const getAllTowerAreaConfigs = () =>
  serverPage<AreaType>(1, { method: 'get', url: '/bascTowerArea/getAllTowerAreaConfigs', success: null })
export const getTowerAreaConfigs = async () =>
  asList(await unrefused<AreaType[]>({ method: 'get', url: '/bascTowerArea/getTowerAreaConfigs' }))
export const getAreasByArea = (pageNo: number, params: Params) => paged<Area>('getAreasByArea', pageNo, params)
export const getRecordsByAreaId = (pageNo: number, areaId: string) =>
  paged<ListedRecord>('getRecordsByAreaId', pageNo, { areaId })
export const getRecordByRecordId = async (id: string) => (await post<AreaRecord>('getRecordByRecordId', { id })).t
export const getBaseAreaData = async (id: string) => (await post<AreaBase>('getBaseAreaData', { id })).t

/** After a save that succeeded, `t` is a text for the user. */
export const saveArea = (
  name: 'saveBasCTowerAreaNew' | 'saveBasCTowerAreas' | 'addbasCTowerAreaRecord',
  params: Params,
): Promise<Answer<string>> => post<string>(name, params)

/** A text as the server takes it: encoded once more than usual, and with "~" for "#". */
export const escaped = (text?: string) => uriText((text ?? '').replaceAll('#', '~'))
/**
 * What the user has typed, before it is `escaped`: his own "~" goes out as "～", as "10~15m" would come back as "10#15m". Not for
 * codes and the addresses of photos: with another sign in it, "0900~2.jpg" is no photo any more.
 */
export const typed = (text?: string) => (text ?? '').replaceAll('~', '～')
