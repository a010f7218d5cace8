// What no real server is known to speak; docs/servers/ lists it.

/** The save of an X-ray record, named like those of the accessory records. */
export const saveLineXRayScanning = '/jxWorkTask/saveLineXRayScanning'

export interface AssumedRecordMembers {
  /** Of an X-ray record. */
  scanLocation?: string
  scanResult?: string
  scanDate?: string | number
  /** The leader's signature, in a list like those of the members. Without it, a member's signature implies his. */
  leaderSignList?: { name: string }[]
}

/** The photo groups of a lightning protection record. */
export const lightningGroups = [
  { code: '01', label: '安装前照片' },
  { code: '02', label: '安装后照片' },
]
