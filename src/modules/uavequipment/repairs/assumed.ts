// What no server is known to speak; docs/servers/ lists it.

/** How a device was repaired. */
export const repairModes = [
  { value: '1', label: '自行维修' },
  { value: '2', label: '厂家维修' },
  { value: '3', label: '更换整机' },
  { value: '4', label: '保险维修' },
]
/** The way that an insurance pays for: the form then asks for the insurance. */
export const insured = '4'

/** How far the repair of a device has come. */
export const repairStatuses = { underway: '03', repaired: '04', scrapped: '05' } as const
/** One device of an application, as the repair records list it. */
export interface RepairRecord {
  repairId: string
  materialId: string
  status?: string
  /** One of `repairStatuses`. */
  repairStatus?: string
  repairNo?: string
  repairType?: string
  serialNo?: string
  typeName?: string
  modelName?: string
  proFactory?: string
  hwFault?: string
  applicantName?: string
  applyDeptName?: string
}
