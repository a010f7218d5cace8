import type { Params } from '@/core/http'

/** An application whose materials the store is to issue ("01"), or has issued ("03"). */
export interface Application {
  id: string
  provideStatus?: string
  materialCode?: string
  rootName?: string
  applicantName?: string
  applicationUnitName?: string
  infoName?: string
  applyTimeStr?: string
}
/** What an application gets of one material from one storage area. */
export interface ApplicationLine {
  requisitionid: string
  requisitionInfoId: string
  materialId: string
  /** The id of the line's share in the allocation plan. */
  maaId: string
  /** The id of the storage area. */
  wId: string
  pNum: number | string
}
/** A line as an outbound screen is opened with it: here `pNum` is what is still needed. */
export type OpenedLine = ApplicationLine & { name?: string; ckswdParams: Application }

/** How many of a material lie in a cargo space. */
export interface StockRow {
  wzId: string
  nowNums: number | string
  materialName?: string
  specification?: string
}
export interface QuickRecord {
  bMaterialInfo?: { id: string; materialName?: string; specification?: string }
  sMNum?: number | string
}

/** How something is issued: as whole items, or by sub-materials. */
export const ckTypes = { items: '01', subMaterials: '11' }
/** A request for outbound records. The server spells "Meterial". */
export const ckRecord = (name: string, params: Params, method: 'get' | 'post' = 'post') => ({
  method,
  url: `/MeterialCKrecord/${name}`,
  params,
  timeout: 5000,
})
