// What no server is known to speak; docs/servers/ lists it.

/** Whether an order has been signed for: its `status`, and that with which its devices are asked for. */
export const receiptStatus = { open: '0', signed: '1' } as const
/** The `signType` of a receipt of devices; that of consumables is known. */
export const signTypes = { device: '1', consumable: '2' } as const
