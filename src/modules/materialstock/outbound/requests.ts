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
/** What an application is granted of one material from one area. */
export interface ApplicationLine {
  requisitionid: string
  requisitionInfoId: string
  materialId: string
  /** The allocation plan, and the area that it draws from. */
  maaId: string
  wId: string
  pNum: number | string
}
/** What an outbound screen opens with: `pNum` is what is still needed. */
export type OpenedLine = ApplicationLine & { ckswdParams: Application }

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

/** The server spells it so. */
export const ckRecord = (name: string, params: Params, method: 'get' | 'post' = 'post') => ({
  method,
  url: `/MeterialCKrecord/${name}`,
  params,
  timeout: 5000,
})
