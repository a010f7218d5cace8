import type { StoredPaper } from '../common/assumed'
import type { DeviceRecord, ModelRecord } from '../common/groups'

// What no server is known to speak, and is only shown, but for what `storedSince.ts` reads; docs/servers/ lists it.

/** A row of the store-in records; `orderFlag` tells its kind. */
export interface StoreInRow {
  id: string
  /** "1" for devices, "2" for consumables. */
  orderFlag?: string
  operators?: string
  rkDate?: string
  warehouseName?: string
}
/** What has been stored in: a device, or a consumable with its number. */
export type StoredItem = Partial<DeviceRecord & ModelRecord>
export interface StoreInRecord {
  operators?: string
  rkDate?: string
  warehouseName?: string
  rkDetList?: StoredItem[]
  rkMDetList?: StoredItem[]
  picList?: StoredPaper[]
  currentUrl?: string
}
export interface Warehouse {
  id: string
  name?: string
  warehouseName?: string
}
export interface PurchaseOrder {
  id: string
  purchaseNo?: string
  projectName?: string
  supplierName?: string
  pDate?: string
}
/** One of the user's own devices. */
export type OwnDevice = Partial<DeviceRecord> & { materialName?: string; typeName?: string; proFactory?: string }
