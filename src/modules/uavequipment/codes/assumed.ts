// What no server is known to speak; docs/servers/ lists it.

/** Binds a code to a new device. */
export const saveBinding = 'saveMaterialBind'
/** How a device was bought. */
export const purchaseMethods = [
  { value: '1', label: '集中采购' },
  { value: '2', label: '自行采购' },
  { value: '3', label: '调拨' },
]
export const renewals = [
  { value: '1', label: '是' },
  { value: '0', label: '否' },
]
