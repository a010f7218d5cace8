// What no server is known to speak; docs/servers/ lists it.

/** The `status` of an order. It also goes along when the devices of the order are asked for. */
export const receiptStatus = { open: '0', signed: '1' } as const
/** The `signType` of a receipt. Only that of devices is assumed; that of consumables is known. */
export const signTypes = { device: '1', consumable: '2' } as const
